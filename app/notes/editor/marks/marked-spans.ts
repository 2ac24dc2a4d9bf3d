import { type ChangeSpec, ChangeSet, type Text } from '@codemirror/state';

import { blankMarks, tagPattern } from '~/grammar/line-marks';
import { isBlank } from '~/grammar/lines';

import { textStart, wordsStart } from '../lists/list-items';
import { scrollMarkdown } from '../markdown';
import type { Marked } from './read-marks';

/** Words that want the same marks around them. */
export interface Span {
  readonly from: number;
  readonly to: number;
  readonly opening: string;
  readonly closing: string;
  /** Whether the cursor is among them, and not only beside them. */
  readonly holds: boolean;
  /** Whether the user left both marks alone. */
  readonly isWhole: boolean;
}

/** What is marked, as the marks that stand there and the words that want them. */
export const takeApart = (found: readonly Marked[]) => ({
  marks: found.flatMap(({ from, start, end, to }) => [
    { from, to: start },
    { from: end, to },
  ]),
  spans: found.map(({ start: from, end: to, opening, closing }): Span => ({
    from,
    to,
    opening,
    closing,
    holds: false,
    isWhole: true,
  })),
});

/** Lines of a quote that hold no words any more are blank, too. */
const blankEnd = /\s*(?:\n[\s>]*)?$/;

/** A mark that is to stand at a place, and whether the cursor stands behind it there. */
interface Mark {
  readonly at: number;
  readonly text: string;
  readonly isPassed: boolean;
  readonly span: Span;
}

type Opening = Pick<Span, 'opening'>;
export const isCode = ({ opening }: Opening): boolean => opening.endsWith('`');
/** Whether the words are the name of a scroll. */
export const isName = ({ opening }: Opening): boolean => opening.endsWith('[[');

/** Underscores mark like stars. */
const marksOf = (signs: string): string => signs.replaceAll('_', '*');
export const isSameMark = (one: Opening, other: Opening): boolean =>
  marksOf(one.opening) === marksOf(other.opening);

const isAlike = (one: Span, other: Span): boolean =>
  (isCode(one) && isCode(other)) ||
  (isSameMark(one, other) && marksOf(one.closing) === marksOf(other.closing) && !isName(one));

/** Spans of the same marks that touch are one, as four stars in a row mark nothing, and so is all code. Two names never are. */
function joinSpans(spans: readonly Span[]): readonly Span[] {
  const joined: Span[] = [];
  for (const span of spans.toSorted((one, other) => one.from - other.from)) {
    const index = joined.findIndex((each) => each.to >= span.from && isAlike(each, span));
    const before = joined[index];
    if (before) {
      // Code between more backticks may hold fewer.
      const { opening, closing } = before.opening.length < span.opening.length ? span : before;
      const to = Math.max(before.to, span.to);
      joined[index] = { ...before, opening, closing, to, holds: before.holds || span.holds };
    } else joined.push(span);
  }
  return joined;
}

/**
 * Two spans that cross amid a word are both parted between the last words that they share, as the stars of both would mark nothing
 * in a row. Letters of one word that they share have only the first one's.
 */
function partCrossed(text: Text, spans: readonly Span[]): readonly Span[] {
  const isPlain = (span: Span) => !isCode(span) && !span.closing.startsWith(']');
  const hasStars = ({ opening }: Span) => /^[*_]/.test(opening);
  const crosses = (one: Span, other: Span) =>
    one.from < other.from && one.to > other.from && one.to < other.to;
  return spans.flatMap((span) => {
    const other = spans.find((each) => crosses(span, each) || crosses(each, span));
    if (!other || !isPlain(span) || !isPlain(other)) return [span];
    const from = Math.max(span.from, other.from) - 1;
    const blank = text.sliceString(from, Math.min(span.to, other.to) + 1).search(/\s\S*$/);
    const at = from + blank;
    if (blank < 0) {
      const isSecond = hasStars(span) && hasStars(other) && crosses(other, span);
      return [isSecond ? { ...span, from: other.to } : span];
    }
    if (at <= span.from || at >= span.to) return [span];
    return [
      { ...span, to: at, isWhole: false },
      { ...span, from: at, isWhole: false },
    ];
  });
}

/**
 * The marks of all spans in the order of the text. Where two cross, one is cut; `trim` brings its rest to its words. The rest
 * begins further on, as no two pieces of code touch: so this ends.
 */
function nestMarks(spans: readonly Span[], trim: (span: Span) => readonly Span[]): readonly Mark[] {
  const marks: Mark[] = [];
  const next = spans.flatMap(trim);
  const open: Span[] = [];
  const cut = (span: Span, from: number) =>
    next.push(...trim({ ...span, from, holds: false, isWhole: false }));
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

/** Without the marks that the grammar would not read there, such as those in "a**(b)**c". */
function readableMarks(text: Text, marks: readonly Mark[]): readonly Mark[] {
  const [first] = marks;
  if (!first) return marks;
  let written = '';
  let at = textStart(text.lineAt(first.at));
  const copy = (to: number) => {
    // Whole lines between two marks change nothing for them.
    const between = text.sliceString(at, to).replace(/\n[^]*\n/, '\n');
    written += between.replace(/\n[ \t>]*/, '\n');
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

/** Whether underscores stand right beside a letter, where the grammar reads none. A name such as "_id_" and an address keep theirs. */
function isJoined(text: Text, { at, text: signs, span }: Mark): boolean {
  if (!signs.startsWith('_') || /^\w+$/.test(text.sliceString(span.from, span.to))) return false;
  const before = text.sliceString(text.lineAt(at).from, at);
  return (
    /[^\s\\]$/.test(before) && !/\/\S*$/.test(before) && /\S/.test(text.sliceString(at, at + 1))
  );
}

interface Written {
  /** Null when the marks stand already as they should. */
  readonly changes: readonly ChangeSpec[] | null;
  /** Where a place of the text is then, inside or outside of the marks beside it. */
  placeOf(at: number): number;
  /** What holds the cursor, though its marks don't stand around that. */
  readonly waiting: readonly Span[];
}

/** Writes the marks of all spans anew in the place of those that are there. */
export function writeMarks(
  doc: Text,
  marks: readonly { readonly from: number; readonly to: number }[],
  spans: readonly Span[],
  cursor: number | null = null,
): Written {
  const bare = ChangeSet.of(marks, doc.length);
  const text = bare.apply(doc);
  const place = cursor === null ? null : bare.mapPos(cursor);
  const isAmid = ({ from, to }: Span) => place !== null && from <= place && to >= place;

  const back = bare.invertedDesc;
  /**
   * A stretch with blanks in the place of tags and, in an item, of a quest's other marks; and where it begins with the marks that
   * stand there.
   */
  function plainWords({ from, to }: Span) {
    const [first, last] = [back.mapPos(from, 1), back.mapPos(to, -1)];
    const { from: start, text: line } = doc.lineAt(first);
    const lines = doc.sliceString(start, doc.lineAt(last).to);
    const plain =
      wordsStart(line) > 0
        ? blankMarks(lines)
        : lines.replace(tagPattern, ({ length }) => ' '.repeat(length));
    // A tag right before marks takes them for its own, until a blank parts it from them.
    const isTaken =
      /[*~=_]/.test(lines[first - start - 1] ?? '') && /\s/.test(plain[first - start - 1] ?? '');
    return { first, words: (isTaken ? lines : plain).slice(first - start, last - start) };
  }

  /**
   * Marks stand right at words: beside a blank, or before what makes an item of a line, they mark nothing, and a date that one
   * touches is none.
   */
  function trim(span: Span): readonly Span[] {
    const isLink = span.closing.startsWith(']');
    // A link waits for another name.
    if (isBlank(text.sliceString(span.from, span.to))) return span.isWhole && isLink ? [span] : [];
    if (span.isWhole && (isLink || isCode(span))) return [span];
    const { first, words } = plainWords(span);
    // The address of a link is kept nowhere else.
    if (isBlank(words)) return isLink ? [span] : [];
    const start = bare.mapPos(first + words.search(/\S/));
    const from = Math.max(start, textStart(text.lineAt(start)));
    const to = bare.mapPos(first + words.replace(blankEnd, '').length);
    return from < to ? [{ ...span, from, to }] : [];
  }

  /** The signs at each place where marks were or are to be. */
  const signsOf = (written: readonly Mark[]) => {
    const signs = new Map(marks.map(({ from }) => [bare.mapPos(from), '']));
    for (const mark of written) signs.set(mark.at, (signs.get(mark.at) ?? '') + mark.text);
    return signs;
  };
  const changesFor = (written: readonly Mark[]) =>
    [...signsOf(written)].flatMap(([at, insert]) => {
      const [from, to] = [back.mapPos(at, -1), back.mapPos(at, 1)];
      return doc.sliceString(from, to) === insert ? [] : [{ from, to, insert }];
    });

  const wanted = joinSpans(
    spans.map((span) => ({ ...span, from: bare.mapPos(span.from), to: bare.mapPos(span.to) })),
  );
  const nested = nestMarks(wanted, trim);
  // Marks that nobody touched may wait for a blank beside them, but not for one between them.
  const isTight = [...signsOf(nested).values()].some((signs) => signs.includes('****'));
  const isNew =
    changesFor(nested).length > 0 || isTight || nested.some((mark) => isJoined(text, mark));
  const read = isNew ? readableMarks(text, nested) : nested;
  const written =
    read.length < nested.length
      ? readableMarks(text, nestMarks(partCrossed(text, wanted), trim))
      : read;
  const changes = changesFor(written);

  const placeOf = (at: number) => {
    const next = written.findIndex((mark) => mark.at > at || (mark.at === at && !mark.isPassed));
    const before = next < 0 ? written : written.slice(0, next);
    return before.reduce((sum, mark) => sum + mark.text.length, at);
  };
  return {
    changes: changes.length > 0 ? changes : null,
    placeOf: (at) => placeOf(bare.mapPos(at)),
    waiting: wanted
      .filter((span) => span.holds && span.isWhole && isAmid(span) && !trim(span).some(isAmid))
      .map((span) => ({ ...span, from: placeOf(span.from), to: placeOf(span.to) })),
  };
}
