import { journalDate, servantsFolder } from '~/grammar/places';
import { isIndexable } from '~/grammar/scroll-names';
import { isWithin } from '~/grammar/vault-paths';
import type { FileTimes } from '~/vault/files/file-times';

interface WrittenScrolls {
  readonly files: readonly string[];
  /** What was opened on this device, the last one first. */
  readonly opened: readonly string[];
  readonly times: FileTimes;
  /** Today's journal has a place of its own and is left out. */
  readonly today: string;
}

/** The scrolls to go on with: what was opened last, then what the user changed last. */
export function recentScrolls(written: WrittenScrolls, count: number): readonly string[] {
  const { files, opened, times, today } = written;
  const wanted = new Set(opened);
  const existing = new Set(files.filter((path) => wanted.has(path) && isIndexable(path)));
  const continued = opened.filter((path) => path !== today && existing.has(path));
  const missing = count - continued.length;
  if (missing <= 0) return continued.slice(0, count);

  const newest: { path: string; time: number }[] = [];
  for (const path of files) {
    const time = times.get(path);
    if (time === undefined || time <= (newest[missing - 1]?.time ?? -Infinity)) continue;
    if (existing.has(path) || !isIndexable(path) || journalDate(path)) continue;
    if (isWithin(path, servantsFolder)) continue;
    newest.splice(newest.findLastIndex((other) => other.time >= time) + 1, 0, { path, time });
    newest.length = Math.min(newest.length, missing);
  }
  return [...continued, ...newest.map(({ path }) => path)];
}

const noTimes: FileTimes = { get: () => undefined };
const sameTimes: FileTimes = { get: () => 0 };

/**
 * What there is of `recentScrolls` while the times are still coming in: what was opened, and how many others will follow.
 * Which ones would change until then, under the finger of whoever wants to open one.
 */
export function recentScrollsToCome(
  written: WrittenScrolls,
  count: number,
): { readonly recent: readonly string[]; readonly toCome: number } {
  const recent = recentScrolls({ ...written, times: noTimes }, count);
  const all = recentScrolls({ ...written, times: sameTimes }, count);
  return { recent, toCome: all.length - recent.length };
}
