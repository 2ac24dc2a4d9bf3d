import { toDayKey } from '~/grammar/days';
import type { TalkLine } from '~/guild/talk/talk-lines';

type RoomRow =
  | { readonly kind: 'day'; readonly at: number }
  | { readonly kind: 'line'; readonly line: TalkLine; readonly showTime: boolean };

const shortWhile = 2 * 60_000;

/** A talk as its room shows it: each day under its name, and a time where somebody pauses. */
export function roomRows(lines: readonly TalkLine[]): readonly RoomRow[] {
  return lines.flatMap((line, index): readonly RoomRow[] => {
    const before = lines[index - 1];
    const next = lines[index + 1];
    const goesOn =
      next !== undefined &&
      next.role === line.role &&
      next.at - line.at <= shortWhile &&
      isSameDay(next, line);
    const row = { kind: 'line', line, showTime: !goesOn } as const;
    return before && isSameDay(before, line) ? [row] : [{ kind: 'day', at: line.at }, row];
  });
}

const isSameDay = (one: TalkLine, other: TalkLine) => toDayKey(one.at) === toDayKey(other.at);
