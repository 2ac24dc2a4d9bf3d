import { diffLines } from '~/base/line-diff';
import { smallestChange } from '~/base/text-change';

interface WrittenLine {
  readonly raw: string;
  readonly title: string;
}

const textOf = (lines: readonly WrittenLine[]): string => lines.map(({ raw }) => raw).join('\n');

/** Where more lines than that change at once, nobody follows a single one. */
const mostChanged = 1_000;

/**
 * For each line of a scroll, which it was before the scroll changed; nothing for a new one. Equal lines are told apart by
 * those around them, one that was moved is known by its words, and one whose words were edited by its place.
 */
export function linesBefore<Line extends WrittenLine>(
  lines: readonly WrittenLine[],
  before: readonly Line[],
): readonly (Line | undefined)[] {
  if (before.length === 0) return [];
  const same: (Line | undefined)[] = [];
  // Places are counted in lines that stayed.
  const places: number[] = [];
  const gone = new Map<Line, number>();
  let next = 0;
  let place = 0;
  for (const { kind } of diffLines(textOf(before), textOf(lines))) {
    const line = kind === '+' ? undefined : before[next++];
    if (kind === '=') place++;
    if (kind !== '-') places[same.push(line) - 1] = place;
    else if (line) gone.set(line, place);
  }
  if (gone.size > mostChanged) return same;

  const take = (isIt: (line: Line, was: number) => boolean): Line | undefined => {
    for (const [line, was] of gone) {
      if (!isIt(line, was)) continue;
      gone.delete(line);
      return line;
    }
    return undefined;
  };
  return same
    .map((line, at) => line ?? take(({ title }) => title === lines[at]?.title))
    .map((line, at) => line ?? take((old, was) => was === places[at] && isEdited(old, lines[at])));
}

/** Whether the words still begin or end as they did. */
function isEdited({ title }: WrittenLine, now: WrittenLine | undefined): boolean {
  const { from, to } = smallestChange(title, now?.title ?? '');
  return from > 0 || to < title.length;
}
