/** Base lines from `start` up to `end` that one side replaced by `lines`. */
interface Hunk {
  readonly start: number;
  readonly end: number;
  readonly lines: readonly string[];
}

/** Hunks of both sides that belong together, and the base lines that they span. */
interface HunkGroup {
  readonly start: number;
  end: number;
  readonly local: Hunk[];
  readonly remote: Hunk[];
}

const mostCells = 4_000_000;
const longestText = 512_000;

/**
 * Joins two edits of one text that both began from `base`. Where they changed the same lines, it
 * keeps theirs, followed by what mine added. Null when too much differs to be compared.
 */
export function mergeText(base: string, mine: string, theirs: string): string | null {
  const head = sharedHead(base, mine, theirs);
  const tail = sharedTail(base.slice(head), mine.slice(head), theirs.slice(head));
  const middle = (text: string) => text.slice(head, text.length - tail);
  const merged = mergeLines(middle(base), middle(mine), middle(theirs));
  return merged === null ? null : base.slice(0, head) + merged + base.slice(base.length - tail);
}

/** The length of the whole lines with which all three texts begin. */
function sharedHead(a: string, b: string, c: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length] && a[length] === c[length]) length++;
  return a.slice(0, length).lastIndexOf('\n') + 1;
}

/** The length of the whole lines with which all three texts end. */
function sharedTail(a: string, b: string, c: string): number {
  const fromEnd = (text: string, distance: number) => text[text.length - distance];
  let length = 0;
  while (
    length < a.length &&
    fromEnd(a, length + 1) === fromEnd(b, length + 1) &&
    fromEnd(a, length + 1) === fromEnd(c, length + 1)
  ) {
    length++;
  }
  const lineEnd = a.indexOf('\n', a.length - length);
  return lineEnd < 0 ? 0 : a.length - lineEnd - 1;
}

/** Like `mergeText`, but refuses long texts even where they differ little. */
export function mergeLines(base: string, local: string, remote: string): string | null {
  if (local === remote || base === remote) return local;
  if (base === local) return remote;
  if (Math.max(base.length, local.length, remote.length) > longestText) return null;

  const baseLines = linesOf(base);
  const localHunks = lineHunks(baseLines, linesOf(local));
  const remoteHunks = lineHunks(baseLines, linesOf(remote));
  if (!localHunks || !remoteHunks) return null;

  const merged: (readonly string[])[] = [];
  let copied = 0;
  for (const group of groupHunks(localHunks, remoteHunks)) {
    merged.push(baseLines.slice(copied, group.start), mergeGroup(baseLines, group));
    copied = group.end;
  }
  const text = [...merged, baseLines.slice(copied)].flat().join('');
  const endsLikeRemote = endsWithLine(local) === endsWithLine(base);
  return endsWithLine(endsLikeRemote ? remote : local) ? text : text.slice(0, -1);
}

const endsWithLine = (text: string): boolean => text === '' || text.endsWith('\n');

/** All lines with a line end: the last one must not count as changed when others follow it. */
const linesOf = (text: string): string[] =>
  (endsWithLine(text) ? text : `${text}\n`).match(/[^\n]*\n/g) ?? [];

/** What turns `base` into `other`, in order; null when too many lines differ to be compared. */
export function lineHunks(base: readonly string[], other: readonly string[]): Hunk[] | null {
  const shorter = Math.min(base.length, other.length);
  let head = 0;
  while (head < shorter && base[head] === other[head]) head++;
  let tail = 0;
  while (tail < shorter - head && base.at(-tail - 1) === other.at(-tail - 1)) tail++;

  const old = base.slice(head, base.length - tail);
  const current = other.slice(head, other.length - tail);
  const width = current.length + 1;
  if ((old.length + 1) * width > mostCells) return null;
  // How many lines the two still have in common from a pair of places on.
  const common = new Uint32Array((old.length + 1) * width);
  const commonFrom = (i: number, j: number) => common[i * width + j] ?? 0;
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = current.length - 1; j >= 0; j--) {
      common[i * width + j] =
        old[i] === current[j]
          ? commonFrom(i + 1, j + 1) + 1
          : Math.max(commonFrom(i + 1, j), commonFrom(i, j + 1));
    }
  }

  const hunks: Hunk[] = [];
  let i = 0;
  let j = 0;
  while (i < old.length || j < current.length) {
    const [start, from] = [i, j];
    while ((i < old.length || j < current.length) && old[i] !== current[j]) {
      const takesCurrent = i === old.length || commonFrom(i, j + 1) > commonFrom(i + 1, j);
      if (takesCurrent && j < current.length) j++;
      else i++;
    }
    if (i > start || j > from) {
      hunks.push({ start: head + start, end: head + i, lines: current.slice(from, j) });
    }
    i++;
    j++;
  }
  return hunks;
}

function groupHunks(local: readonly Hunk[], remote: readonly Hunk[]): HunkGroup[] {
  const groups: HunkGroup[] = [];
  const hunks = [...local, ...remote].sort((a, b) => a.start - b.start || a.end - b.end);
  const locals = new Set(local);
  for (const hunk of hunks) {
    let group = groups.at(-1);
    // Two insertions at one place may hold the same lines. Changes of neighbouring lines don't clash.
    const insertsBoth = group?.start === hunk.start && group.end === hunk.end;
    if (!group || (hunk.start >= group.end && !insertsBoth)) {
      group = { start: hunk.start, end: hunk.end, local: [], remote: [] };
      groups.push(group);
    }
    group.end = Math.max(group.end, hunk.end);
    (locals.has(hunk) ? group.local : group.remote).push(hunk);
  }
  return groups;
}

function mergeGroup(baseLines: readonly string[], group: HunkGroup): string[] {
  if (group.remote.length === 0) return applyHunks(baseLines, group, group.local);
  const theirs = applyHunks(baseLines, group, group.remote);
  const known = new Set(theirs.map((line) => line.trimEnd()));
  const mine = group.local.flatMap((hunk) => hunk.lines);
  return [...theirs, ...mine.filter((line) => !known.has(line.trimEnd()))];
}

function applyHunks(
  baseLines: readonly string[],
  { start, end }: HunkGroup,
  hunks: readonly Hunk[],
): string[] {
  const parts: (readonly string[])[] = [];
  let copied = start;
  for (const hunk of hunks) {
    parts.push(baseLines.slice(copied, hunk.start), hunk.lines);
    copied = hunk.end;
  }
  return [...parts, baseLines.slice(copied, end)].flat();
}
