import { DravikError } from './dravik-error';
import { createScope } from './scope';

/** The characters from `start` up to `end` were replaced by `length` others. */
export type Edit = readonly [start: number, end: number, length: number];

/** The edits of one change of a text, from left to right. */
export type EditLayer = readonly Edit[];

interface SourcePosition {
  /** Both counted from 1. */
  readonly line: number;
  readonly column: number;
  /** The line, and under it a pointer to the column. */
  readonly snippet: string;
}

/** What is being parsed: its text, and the way from a place in it back to the user's source. */
export interface ParseContext {
  readonly parsed: string;
  find(offset: number): readonly [source: string, offset: number];
}

/** Set by the engine while a type's parser runs. */
export const parseContext = createScope<ParseContext | undefined>(undefined);

/** One edit for each match; the pattern must be global. */
export const matchEdits = (text: string, pattern: RegExp, replacementLength: number): EditLayer =>
  Array.from(text.matchAll(pattern), (match) => [
    match.index,
    match.index + match[0].length,
    replacementLength,
  ]);

/** The text without the edits' spans; notes them for the way back when there are `layers`. */
export function removeSpans(text: string, spans: EditLayer, layers?: EditLayer[]): string {
  layers?.push(spans);
  let kept = '';
  let at = 0;
  for (const [start, end] of spans) {
    kept += text.slice(at, start);
    at = end;
  }
  return kept + text.slice(at);
}

/** The place, in the text before all layers, of an offset in the text after them. */
export const mapOffsetBack = (layers: readonly EditLayer[], offset: number): number =>
  layers.reduceRight(mapBackThrough, offset);

function mapBackThrough(offset: number, layer: EditLayer): number {
  let shift = 0;
  for (const [start, end, length] of layer) {
    const editedStart = start - shift;
    if (offset < editedStart) break;
    if (offset < editedStart + length) {
      return start + Math.min(offset - editedStart, end - start - 1);
    }
    shift += end - start - length;
  }
  return offset + shift;
}

/** The same place in the user's source when `text` is what is being parsed; else unchanged. */
export function findInSource(text: string, offset: number): readonly [string, number] {
  const context = parseContext.value;
  return context?.parsed === text ? context.find(offset) : [text, offset];
}

/** Where an offset of the parsed text lies in the user's source. */
export function sourcePosition(text: string, offset: number): SourcePosition {
  const end = text.trimEnd().length;
  const atEnd = end > 0 && offset >= end;
  const [source, found] = findInSource(text, atEnd ? end - 1 : offset);
  const place = atEnd ? found + 1 : found;

  const before = source.slice(0, place);
  const lineStart = before.lastIndexOf('\n') + 1;
  const lineEnd = source.indexOf('\n', place);
  const column = place - lineStart + 1;
  return {
    line: before.split('\n').length,
    column,
    snippet: `${source.slice(lineStart, lineEnd < 0 ? undefined : lineEnd)}\n${'-'.repeat(column - 1)}^`,
  };
}

/** A syntax error at an offset of the parsed text; `expected` says what the grammar wanted there. */
export function makeParseError(
  typeName: string,
  text: string,
  offset: number,
  expected: string,
  lexical = false,
): DravikError {
  const position = sourcePosition(text, offset);
  const { line, snippet } = position;
  const message = lexical
    ? `Lexical error on line ${line}. Unrecognized text.\n${snippet}`
    : `Parse error on line ${line}:\n${snippet}\n${expected}`;
  return new DravikError(message, 'syntax', { type: typeName, ...position });
}
