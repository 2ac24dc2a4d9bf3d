import { parseDayKey, toDayKey } from '~/grammar/days';

import type { MemoryEdge } from './memory-edges';
import { memoryLine } from './memory-line';
import { isFeelingMemory, type Memory } from './memory-record';
import { sameMemories } from './same-memories';

/** A feeling to which the user comes back on several days. */
export interface Theme {
  /** The memory that stands for all of it. */
  readonly lead: Memory;
  readonly members: readonly Memory[];
  /** The first and the last day. */
  readonly days: readonly [first: string, last: string];
  /** How often it was heard. */
  readonly times: number;
}

/** How much a pair has to stand out to be of one theme. */
const leastWeight = 2.5;

const lastHeard = ({ last, at }: Memory): number => last ?? at;

/** The recurring feelings among live memories. `near` are the links of those that mean nearly the same. */
export function recurringThemes(
  live: readonly Memory[],
  near: readonly MemoryEdge[],
): readonly Theme[] {
  const members = new Map(
    live.flatMap((memory) => (isFeelingMemory(memory) ? [[memory.id, memory]] : [])),
  );
  const linked = new Map<Memory, Set<Memory>>(
    Array.from(members.values(), (memory) => [memory, new Set()]),
  );
  const link = (one: Memory, other: Memory) => {
    linked.get(one)?.add(other);
    linked.get(other)?.add(one);
  };
  for (const { one, other } of sameMemories([...members.values()])) link(one, other);
  for (const { a, b, weight } of near) {
    const one = members.get(a);
    const other = members.get(b);
    if (one && other && one.owner === other.owner && weight >= leastWeight) link(one, other);
  }

  const used = new Set<Memory>();
  const links = (memory: Memory) => linked.get(memory)?.size ?? 0;
  const leads = [...members.values()].toSorted(
    (a, b) => links(b) - links(a) || (b.seen ?? 1) - (a.seen ?? 1) || lastHeard(b) - lastHeard(a),
  );
  return leads.flatMap((lead) => {
    if (used.has(lead)) return [];
    const group = [lead, ...(linked.get(lead) ?? [])].filter((memory) => !used.has(memory));
    const days = group
      .flatMap((memory) => [toDayKey(memory.at), toDayKey(lastHeard(memory))])
      .sort();
    const [first = ''] = days;
    const last = days.at(-1) ?? '';
    if (group.length < 3 || first === last) return [];
    for (const memory of group) used.add(memory);
    const times = group.reduce((sum, { seen = 1 }) => sum + seen, 0);
    return [{ lead, members: group, days: [first, last], times }];
  });
}

const shortDay = (key: string): string => {
  const day = parseDayKey(key);
  return `${day.getMonth() + 1}/${day.getDate()}`;
};

/** A theme as a prompt tells it. */
export function themeLine({ lead, days: [first, last], times }: Theme, now: number): string {
  const span = `${shortDay(first)} ~ ${shortDay(last)}`;
  return `${memoryLine(lead, now)} (여러 날 되풀이한 이야기 — ${times}번, ${span})`;
}
