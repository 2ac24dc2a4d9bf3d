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

const isCode = ({ opening }: Span): boolean => opening.endsWith('`');
const isName = ({ opening }: Span): boolean => opening.endsWith('[[');

/** Spans of the same marks that touch are one: four stars in a row mark nothing. */
export function joinSpans<Each extends Span>(spans: readonly Each[]): readonly Each[] {
  const joined: Each[] = [];
  for (const span of spans.toSorted((one, other) => one.from - other.from)) {
    const index = joined.findIndex(
      ({ to, opening, closing }) =>
        to >= span.from && opening === span.opening && closing === span.closing,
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
  const cut = (span: Each, from: number) => next.push(...trim({ ...span, from }));
  for (;;) {
    // Nothing is marked within code.
    next.sort(
      (one, other) =>
        one.from - other.from || Number(isCode(one)) - Number(isCode(other)) || other.to - one.to,
    );
    const [span] = next;
    const outer = open.at(-1);
    if (outer && (!span || span.from >= outer.to || isCode(outer))) {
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

/** Without the marks that the grammar would not read there, such as those in "a**(b)**c". `word` is where one will follow. */
export function readableMarks(
  text: Text,
  marks: readonly Mark[],
  word: number | null,
): readonly Mark[] {
  const [first] = marks;
  if (!first) return marks;
  let written = '';
  let at = textStart(text.lineAt(first.at));
  const copy = (to: number) => {
    written += text.sliceString(at, to).replace(/\n[ \t>]*/g, '\n');
    at = Math.max(at, to);
  };
  let isWritten = word === null;
  const write = () => {
    if (!isWritten) written += '가';
    isWritten = true;
  };
  const places = marks.map((mark) => {
    if (word !== null && (mark.at > word || (mark.at === word && !mark.isPassed))) {
      copy(word);
      write();
    }
    copy(mark.at);
    const place = written.length;
    written += mark.text;
    return place;
  });
  copy(text.lineAt(at).to);
  const tree = scrollMarkdown.parser.parse(written);
  const isRead = (place = 0) => /Mark$|^WikiLink$/.test(tree.resolveInner(place, 1).name);
  const unread = marks.findLast((_mark, index) => !isRead(places[index]));
  if (!unread) return marks;
  return readableMarks(
    text,
    marks.filter(({ span }) => span !== unread.span),
    word,
  );
}
