import { minute } from '~/base/durations';
import { toDayKey } from '~/grammar/days';
import type { TalkLine } from '~/guild/talk/talk-lines';

/** What tells how a line stands among the others. */
type Placed = Pick<TalkLine, 'role' | 'at' | 'place'>;

type RoomRow<Line> =
  | { readonly kind: 'day'; readonly at: number }
  | { readonly kind: 'line'; readonly line: Line; readonly showTime: boolean }
  | { readonly kind: 'place'; readonly lines: readonly Line[] };

const shortWhile = 2 * minute;

/**
 * A talk as its room shows it: each day under its name, a time where somebody pauses, and what was said at a game
 * as one row.
 */
export function roomRows<Line extends Placed>(lines: readonly Line[]): readonly RoomRow<Line>[] {
  return lines.flatMap((line, index): readonly RoomRow<Line>[] => {
    const before = lines[index - 1];
    const next = lines[index + 1];
    if (line.place && before?.place) return [];
    const day = before && isSameDay(before, line) ? [] : [{ kind: 'day', at: line.at } as const];
    if (line.place) {
      const end = lines.findIndex((other, at) => at > index && !other.place);
      return [...day, { kind: 'place', lines: lines.slice(index, end < 0 ? undefined : end) }];
    }
    const goesOn =
      next !== undefined &&
      next.role === line.role &&
      next.at - line.at <= shortWhile &&
      isSameDay(next, line);
    return [...day, { kind: 'line', line, showTime: !goesOn }];
  });
}

const isSameDay = (one: Placed, other: Placed) => toDayKey(one.at) === toDayKey(other.at);
