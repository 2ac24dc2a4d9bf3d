import type { Text } from '@codemirror/state';

import { scrollMarkdown } from './markdown';
import { textStart } from './selected-words';

/** Words that want the same marks around them, in a text that has none there. */
export interface Span {
  readonly from: number;
  readonly to: number;
  readonly opening: string;
  readonly closing: string;
  /** Whether the cursor is among them, and not only beside them. */
  readonly holds: boolean;
}

/** A mark that is to stand at a place, and whether the cursor stands behind it there. */
export interface Mark {
  readonly at: number;
  readonly text: string;
  readonly isPassed: boolean;
  readonly span: Span;
}

type Opening = Pick<Span, 'opening'>;
export const isCode = ({ opening }: Opening): boolean => opening.endsWith('`');
/** Whether the words are the name of a scroll. */
export const isName = ({ opening }: Opening): boolean => opening.endsWith('[[');

/** Spans of the same marks that touch are one: four stars in a row mark nothing. Two names are never one. */
export function joinSpans<Each extends Span>(spans: readonly Each[]): readonly Each[] {
  const joined: Each[] = [];
  for (const span of spans.toSorted((one, other) => one.from - other.from)) {
    const index = joined.findIndex(
      ({ to, opening, closing }) =>
        to >= span.from && opening === span.opening && closing === span.closing && !isName(span),
    );
    const before = joined[index];
    if (before) {
      const to = Math.max(before.to, span.to);
      joined[index] = { ...before, to, holds: before.holds || span.holds };
    } else joined.push(span);
  }
  return joined;
}

/** The marks of all spans in the order of the text. Where two cross, one is cut; `trim` brings its rest to its words. */
export function nestMarks<Each extends Span>(
  spans: readonly Each[],
  trim: (span: Each) => readonly Each[],
): readonly Mark[] {
  const marks: Mark[] = [];
  const next = spans.flatMap(trim);
  const open: Each[] = [];
  const cut = (span: Each, from: number) => next.push(...trim({ ...span, from, holds: false }));
  for (let n = 0; ; n++) {
    if (n > 2000) throw new Error('LOOP ' + JSON.stringify([open, next.slice(0, 5), spans]));
    // Nothing is marked within code.
    next.sort(
      (one, other) =>
        one.from - other.from || Number(isCode(one)) - Number(isCode(other)) || other.to - one.to,
    );
    const [span] = next;
    const outer = open.at(-1);
    // Where a word is awaited, marks stand around nothing.
    const isAwaited = span?.holds && outer?.holds && span.from === outer.to && span.to === outer.to;
    if (outer && !isAwaited && (!span || span.from >= outer.to || isCode(outer))) {
      const at = Math.min(outer.to, span?.from ?? outer.to);
      if (at < outer.to) cut(outer, at);
      marks.push({ at, text: outer.closing, isPassed: !outer.holds, span: outer });
      open.pop();
    } else if (span) {
      next.shift();
      const to = Math.min(span.to, outer?.to ?? span.to);
      if (to < span.to) cut(span, to);
      // Nor within a name.
      if (outer && isName(outer)) continue;
      const inner = { ...span, to };
      open.push(inner);
      marks.push({ at: span.from, text: span.opening, isPassed: span.holds, span: inner });
    } else return marks;
  }
}

/** Without the marks that the grammar would not read there, such as those in "a**(b)**c". */
export function readableMarks(text: Text, marks: readonly Mark[]): readonly Mark[] {
  const [first] = marks;
  if (!first) return marks;
  let written = '';
  let at = textStart(text.lineAt(first.at));
  const copy = (to: number) => {
    written += text.sliceString(at, to).replace(/\n[ \t>]*/g, '\n');
    at = to;
  };
  const places = marks.map((mark) => {
    copy(mark.at);
    written += mark.text;
    return written.length - mark.text.length;
  });
  copy(text.lineAt(at).to);
  const tree = scrollMarkdown.parser.parse(written);
  const isRead = (place = 0) => /Mark$|^WikiLink$/.test(tree.resolveInner(place, 1).name);
  const unread = marks.findLast((_mark, index) => !isRead(places[index]));
  if (!unread) return marks;
  const { span } = unread;
  // Amid a word underscores mark nothing, but stars do.
  const stars = span.opening.startsWith('_') ? '*'.repeat(span.opening.length) : '';
  const starred = { ...span, opening: stars, closing: stars };
  const others = marks.flatMap((mark) => {
    if (mark.span !== span) return [mark];
    return stars === '' ? [] : [{ ...mark, text: stars, span: starred }];
  });
  return readableMarks(text, others);
}
