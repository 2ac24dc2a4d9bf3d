import { lineHunks } from './line-hunks';
import { headOf } from './line-places';
import { smallestChange } from './text-change';

/** The signs before and behind marked words, such as "**" twice, or "[" and "](address)". */
type Mark = `${string}\0${string}`;

/** A text without the signs of its marks, and what marks each of its letters, from without to within. */
interface MarkedText {
  readonly letters: string;
  readonly marks: readonly (readonly Mark[])[];
}

const signs = /\*{1,3}|~~|==|`|\[\[|\]\]|\[|\]\([^)\n]*\)|<!--[^\S\n]?|[^\S\n]?-->/g;

function isClosedBy(open: string, sign: string): boolean {
  if (open === '[') return sign.startsWith('](');
  if (open === '[[') return sign === ']]';
  return open.startsWith('<') ? sign.endsWith('-->') : /^[*~=`]/.test(open) && open === sign;
}

function readMarks(text: string): MarkedText {
  const waiting: { readonly open: string; readonly from: number }[] = [];
  const found = new Map<number, readonly [sign: string, mark: Mark]>();
  for (const { 0: sign, index } of text.matchAll(signs)) {
    const at = waiting.findLastIndex(({ open }) => isClosedBy(open, sign));
    const { open, from } = waiting[at] ?? { open: '', from: 0 };
    // Blanks within stand beside no sign: "2 * 3 * 4" marks nothing.
    if (at >= 0 && from + open.length < index && /\S/.test(text.charAt(index - 1))) {
      const mark: Mark = `${open}\0${sign}`;
      found.set(from, [open, mark]).set(index, [sign, mark]);
      waiting.length = at;
    } else if (/\S/.test(text.charAt(index + sign.length))) {
      waiting.push({ open: sign, from: index });
    }
  }
  let letters = '';
  let within: readonly Mark[] = [];
  const marks: (readonly Mark[])[] = [];
  for (let at = 0; at < text.length;) {
    const [sign, mark] = found.get(at) ?? [text.charAt(at)];
    if (mark === undefined) {
      letters += sign;
      marks.push(within);
    } else {
      within = within.includes(mark) ? within.filter((other) => other !== mark) : [...within, mark];
    }
    at += sign.length;
  }
  return { letters, marks };
}

function writeMarks({ letters, marks }: MarkedText): string {
  const marksAt = (at: number) => marks[at] ?? [];
  const endOf = (mark: Mark, from: number) => {
    let end = from;
    while (marksAt(end).includes(mark)) end++;
    return end;
  };
  let text = '';
  const open: Mark[] = [];
  for (let at = 0; at <= letters.length; at++) {
    const gone = open.findIndex((mark) => !marksAt(at).includes(mark));
    const closed = gone < 0 ? [] : open.splice(gone);
    for (const mark of closed.toReversed()) text += mark.slice(mark.indexOf('\0') + 1);
    const letter = letters.charAt(at);
    const begun = /\s/.test(letter) ? [] : marksAt(at).filter((mark) => !open.includes(mark));
    // What reaches further stands around the others.
    for (const mark of begun.toSorted((one, other) => endOf(other, at) - endOf(one, at))) {
      // Nothing is marked within code.
      if (open.some((outer) => outer.startsWith('`'))) continue;
      text += mark.slice(0, mark.indexOf('\0'));
      open.push(mark);
    }
    text += letter;
  }
  return text;
}

/** Whether one side changed nothing in a line but its marks. */
export const isOnlyMarked = (line: string, form: string): boolean =>
  readMarks(line).letters === readMarks(form).letters;

/**
 * Joins two edits of a line of which one at least changed marks: `joinLetters` does so without them, and each letter gets
 * the marks that both kept there and those that either side gave it. Undefined where marks don't matter.
 */
export function joinMarked(
  texts: readonly [line: string, mine: string, theirs: string],
  joinLetters: (line: string, mine: string, theirs: string) => string | null,
): string | null | undefined {
  const [line, mine, theirs] = texts;
  const [before, own, other] = [readMarks(line), readMarks(mine), readMarks(theirs)];
  const signsOf = (text: string) => text.match(signs)?.join(' ');
  // Where only marks changed, there may be as many as before.
  const isMarkedAnew =
    [mine, theirs].some((text) => signsOf(text) !== signsOf(line)) ||
    [own, other].some(({ letters }) => letters === before.letters);
  const isRead = [before, own, other].every((text, at) => writeMarks(text) === texts[at]);
  const hasMarks = [before, own, other].some(({ marks }) => marks.some(({ length }) => length > 0));
  if (!isMarkedAnew || !isRead || !hasMarks) return undefined;
  const letters = joinLetters(before.letters, own.letters, other.letters);
  const marks = letters === null ? null : joinMarks(letters, before, own, other);
  return letters === null || marks === null ? null : writeMarks({ letters, marks });
}

const addressOf = (mark: Mark): string => /\]\((.*)\)$/.exec(mark)?.[1] ?? '';

/** What marks each letter of the joined text; null where both gave one word another address. */
function joinMarks(
  letters: string,
  ...texts: readonly [before: MarkedText, own: MarkedText, other: MarkedText]
): MarkedText['marks'] | null {
  const places = texts.map((text) => placesIn(text.letters, letters));
  const marksIn = (side: number, at: number) => texts[side]?.marks[places[side]?.[at] ?? -1];
  const isShared = (at: number) => marksIn(1, at) !== undefined && marksIn(2, at) !== undefined;
  const [sharedBefore, sharedBehind] = nearest(letters.length, isShared);
  const [blankBefore, blankBehind] = nearest(letters.length, (at) => /\s/.test(letters.charAt(at)));
  /** The letters that tell what the other side did around what one wrote: those of the same word, or on both sides. */
  const besideOf = (at: number): readonly number[] => {
    const [from = -1, to = letters.length] = [sharedBefore[at], sharedBehind[at]];
    if (from >= 0 && (blankBefore[at] ?? 0) < from) return [from];
    return to < letters.length && (blankBehind[at] ?? 0) > to ? [to] : [from, to];
  };
  const heads = headsIn(letters);
  let isClash = false;
  const joined = Array.from({ length: letters.length }, (_, at): readonly Mark[] => {
    if (heads.has(at)) return [];
    const beside = besideOf(at);
    const [before = [], own = [], other = []] = [0, 1, 2].map((side) => {
      const written = side > 0 && !isShared(at) ? marksIn(side, at) : undefined;
      return written ?? inAll(beside.map((place) => marksIn(side, place) ?? []));
    });
    const all = [
      ...own.filter((mark) => other.includes(mark) || !before.includes(mark)),
      ...other.filter((mark) => !own.includes(mark) && !before.includes(mark)),
    ];
    const links = all.filter((mark) => mark.startsWith('['));
    // Of two, that with an address, or with what was typed on of one.
    const link = links.toSorted((one, two) => addressOf(one).length - addressOf(two).length).at(-1);
    isClash ||= links.some((one) => link && !addressOf(link).startsWith(addressOf(one)));
    return all.filter((mark) => mark === link || !mark.startsWith('['));
  });
  // Blanks are marked between marked words only.
  for (let at = 0; at < letters.length; at++) {
    const next = at + letters.slice(at).search(/\S|$/);
    if (next > at) joined[at] = inAll([joined[at] ?? [], joined[at - 1] ?? [], joined[next] ?? []]);
  }
  return isClash ? null : joined;
}

/** For each place the nearest one before and behind it, or there, that is one of some: -1 and `length` where none is. */
function nearest(length: number, isOne: (at: number) => boolean): readonly [number[], number[]] {
  const before: number[] = [];
  for (let at = 0; at < length; at++) before.push(isOne(at) ? at : (before[at - 1] ?? -1));
  const behind = [...before];
  for (let at = length - 1; at >= 0; at--) {
    if (before[at] !== at) behind[at] = behind[at + 1] ?? length;
  }
  return [before, behind];
}

const inAll = ([first = [], ...others]: readonly (readonly Mark[])[]): readonly Mark[] =>
  first.filter((mark) => others.every((marks) => marks.includes(mark)));

/** Where each letter of a text stood in an older one, word by word; -1 for new ones. */
function placesIn(before: string, after: string): readonly number[] {
  const [old = [], words = []] = [before, after].map((text) => text.match(/\s|\S+/g) ?? []);
  const end = { start: old.length, end: old.length, lines: [] };
  const hunks = lineHunks(old, words) ?? [{ start: 0, end: old.length, lines: words }];
  const places: number[] = [];
  let [next, at] = [0, 0];
  const keep = (letters: number) => {
    for (const last = at + letters; at < last; at++) places.push(at);
  };
  for (const { start, end: last, lines } of [...hunks, end]) {
    keep(old.slice(next, start).join('').length);
    const removed = old.slice(start, last).join('');
    const { from, to, insert } = smallestChange(removed, lines.join(''));
    keep(from);
    for (let count = insert.length; count > 0; count--) places.push(-1);
    at += to - from;
    keep(removed.length - to);
    next = last;
  }
  return places;
}

/** The line ends in a text, with what stands behind them before the words of the next line: no marks reach over those. */
function headsIn(text: string): ReadonlySet<number> {
  const places = new Set<number>();
  for (const { index } of text.matchAll(/\n/g)) {
    const end = index + 1 + headOf(text.slice(index + 1)).join('').length;
    for (let at = index; at < end; at++) places.add(at);
  }
  return places;
}
