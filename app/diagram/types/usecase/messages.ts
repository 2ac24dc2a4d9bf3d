import { DravikError } from '../../engine/dravik-error';
import { findInSource } from '../../engine/positions';
import type { Span } from './tokens';

const lineBreaks = /\r\n?|\n/g;

/** The same place in the user's source, but never behind the line feed that the engine adds at its end. */
export function sourceOffset(body: string, offset: number): readonly [source: string, at: number] {
  const [source, found] = findInSource(body, offset);
  return [source, Math.min(found, source.length - 1)];
}

/** Where an offset of the parsed text lies in the user's source; both counted from 1. */
export function sourceLineColumn(
  body: string,
  offset: number,
): { readonly line: number; readonly column: number } {
  return lineColumnAt(...sourceOffset(body, offset));
}

/** The line and column of a place in a text. */
export function lineColumnAt(text: string, offset: number) {
  let [line, lineStart] = [1, 0];
  for (const { index, 0: lineBreak } of text.matchAll(lineBreaks)) {
    const next = index + lineBreak.length;
    if (next > offset) break;
    line++;
    lineStart = next;
  }
  return { line, column: offset - lineStart + 1 };
}

/** A place as all messages of this language tell it. */
function spanPositionText(body: string, [start, end]: Span): string {
  const { line, column } = sourceLineColumn(body, start);
  const [, sourceStart] = sourceOffset(body, start);
  const [, sourceEnd] = sourceOffset(body, end);
  return `line ${line}, column ${column} [${sourceStart},${sourceEnd})`;
}

export const syntaxFailure = (body: string, span: Span, message: string): DravikError =>
  new DravikError(`${message} at ${spanPositionText(body, span)}`, 'syntax', {
    type: 'usecase',
    ...sourceLineColumn(body, span[0]),
  });

/** Something that a message points at; `madeFrom` is the label that its id was made from. */
export interface Place {
  readonly span: Span;
  readonly madeFrom?: string | undefined;
}

/** A statement that reads but contradicts the rest; `previous` is what it contradicts. */
export function semanticFailure(
  body: string,
  message: string,
  place: Place,
  previous?: Place,
): DravikError {
  const placeText = ({ span, madeFrom }: Place) =>
    spanPositionText(body, span) + (madeFrom === undefined ? '' : ` (label "${madeFrom}")`);
  const earlier = previous ? `; previous declaration at ${placeText(previous)}` : '';
  return new DravikError(`${message} at ${placeText(place)}${earlier}`, 'semantic', {
    type: 'usecase',
    ...sourceLineColumn(body, place.span[0]),
  });
}
