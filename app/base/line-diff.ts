import { numberLines } from './line-hunks';

/** A line of two compared texts: in both, only in the new one, or only in the old one. */
export interface DiffLine {
  readonly kind: '=' | '+' | '-';
  readonly text: string;
}

/** Neighbouring lines that changed together. */
export interface DiffHunk {
  /** The number, from 1, of its first line in the new text; without any, of the line that follows. */
  readonly from: number;
  readonly count: number;
  /** The old lines that stood there. */
  readonly removed: readonly string[];
}

/** How a line is marked: "del" has removed lines below it, "delTop" above it. */
export type LineMark = 'add' | 'mod' | 'del' | 'delTop';

const splitLines = (text: string): string[] =>
  text === '' ? [] : text.replaceAll('\r\n', '\n').split('\n');

/** All lines of both texts in order. Of what was replaced, the old lines come first. */
export const diffLines = (oldText: string, newText: string): DiffLine[] =>
  diffLists(splitLines(oldText), splitLines(newText));

/** Like `diffLines`, for texts that were cut into other pieces than lines. */
export function diffLists(old: readonly string[], current: readonly string[]): DiffLine[] {
  const shorter = Math.min(old.length, current.length);
  let head = 0;
  while (head < shorter && old[head] === current[head]) head++;
  let tail = 0;
  while (tail < shorter - head && old.at(-tail - 1) === current.at(-tail - 1)) tail++;

  const oldMiddle = old.slice(head, old.length - tail);
  const newMiddle = current.slice(head, current.length - tail);
  const middle = myersDiff(oldMiddle, newMiddle) ?? [
    ...linesOf('-', oldMiddle),
    ...linesOf('+', newMiddle),
  ];
  return [
    ...linesOf('=', current.slice(0, head)),
    ...middle,
    ...linesOf('=', current.slice(current.length - tail)),
  ];
}

const linesOf = (kind: DiffLine['kind'], lines: readonly string[]): DiffLine[] =>
  lines.map((text) => ({ kind, text }));

const mostSteps = 2_000;

/**
 * The fewest lines to remove and add, found with Myers' algorithm: after each step, `reached` tells
 * how far each way has come in the old lines. Null for texts that differ too much to be searched.
 */
function myersDiff(old: readonly string[], current: readonly string[]): DiffLine[] | null {
  const idsOf = numberLines((line) => line);
  const oldIds = idsOf(old);
  const newIds = idsOf(current);
  const trace: Int32Array[] = [];
  let before = new Int32Array(0);
  for (let step = 0; step <= mostSteps; step++) {
    const reached = new Int32Array(step + 1);
    for (let way = 0; way <= step; way++) {
      let x = wayOn(before, way);
      let y = x + step - 2 * way;
      while (x < old.length && y < current.length && oldIds[x] === newIds[y]) {
        x++;
        y++;
      }
      reached[way] = x;
      if (x >= old.length && y >= current.length) return walkBack(trace, old, current);
    }
    trace.push(reached);
    before = reached;
  }
  return null;
}

/** How far a way has come once it adds or removes a line after the step before, whichever is further. */
const wayOn = (before: Int32Array, way: number): number =>
  adds(before, way) ? (before[way] ?? 0) : (before[way - 1] ?? -1) + 1;

const adds = (before: Int32Array, way: number): boolean =>
  way < before.length && (way === 0 || (before[way - 1] ?? 0) < (before[way] ?? 0));

/** Follows the way that arrived from its end to its beginning. */
function walkBack(
  trace: readonly Int32Array[],
  old: readonly string[],
  current: readonly string[],
): DiffLine[] {
  const lines: DiffLine[] = [];
  let x = old.length;
  let y = current.length;
  const keepFrom = (start: number) => {
    while (x > start) {
      lines.push({ kind: '=', text: old[--x] ?? '' });
      y--;
    }
  };
  for (const [step, before] of [...trace.entries()].reverse()) {
    const way = (step + 1 + x - y) / 2;
    keepFrom(wayOn(before, way));
    if (adds(before, way)) lines.push({ kind: '+', text: current[--y] ?? '' });
    else lines.push({ kind: '-', text: old[--x] ?? '' });
  }
  keepFrom(0);
  return lines.reverse();
}

/** What changed, from top to bottom. */
export function diffHunks(oldText: string, newText: string): DiffHunk[] {
  const hunks: DiffHunk[] = [];
  let line = 1;
  let count = 0;
  let removed: string[] = [];
  const close = () => {
    if (count + removed.length > 0) hunks.push({ from: line - count, count, removed });
    count = 0;
    removed = [];
  };
  for (const { kind, text } of diffLines(oldText, newText)) {
    if (kind === '=') close();
    if (kind === '+') count++;
    if (kind === '-') removed.push(text);
    else line++;
  }
  close();
  return hunks;
}

/** How the lines of the new text are marked, by their number. */
export function hunkMarkers(hunks: readonly DiffHunk[]): Map<number, LineMark> {
  const marks = new Map<number, LineMark>();
  for (const { from, count, removed } of hunks) {
    for (let line = from; line < from + count; line++) {
      marks.set(line, removed.length > 0 ? 'mod' : 'add');
    }
    if (count > 0) continue;
    if (from > 1) marks.set(from - 1, 'del');
    else marks.set(1, 'delTop');
  }
  return marks;
}

/** An editor's change that puts a hunk's old lines back into the text that it was found in. */
export function hunkRevertChange(
  text: string,
  { from, count, removed }: DiffHunk,
): { readonly from: number; readonly to: number; readonly insert: string } {
  const old = removed.join('\n');
  if (text === '') return { from: 0, to: 0, insert: old };
  const lines = text.split('\n');
  const startOf = (line: number) =>
    lines.slice(0, line - 1).reduce((length, before) => length + before.length + 1, 0);
  const start = startOf(from);
  const next = startOf(from + count);
  const isLast = from + count > lines.length;
  const end = isLast ? text.length : next - 1;

  if (count === 0) {
    if (isLast) return { from: end, to: end, insert: `\n${old}` };
    return { from: start, to: start, insert: `${old}\n` };
  }
  if (removed.length > 0) return { from: start, to: end, insert: old };
  if (!isLast) return { from: start, to: next, insert: '' };
  // The last lines go with the line break before them.
  return { from: Math.max(start - 1, 0), to: end, insert: '' };
}

/** How many lines the new text has more, and how many are gone. */
export function diffCounts(
  oldText: string,
  newText: string,
): { readonly added: number; readonly removed: number } {
  const lines = diffLines(oldText, newText);
  const count = (wanted: DiffLine['kind']) => lines.filter(({ kind }) => kind === wanted).length;
  return { added: count('+'), removed: count('-') };
}
