import type { LinkRecord, NodeRecord } from '../song/song-records';
import { isPitched } from '../tables/instrument-names';
import { linkKey, nowT, playOf, type Band } from './band';

/** Seconds for which the board may still draw what is over. */
const kept = 1;

/** Tells the board what a node plays at the time. */
export function markPlayed(band: Band, node: NodeRecord, time: number, hit: boolean): void {
  const { step, q, lastM } = playOf(band, node.id);
  const { buf, fx, div, inst } = node;
  // The last of the old steps may still sound.
  const old = q.findIndex(({ t }) => t >= nowT(band) - kept) - 1;
  if (old > 0) q.splice(0, old);
  q.push({
    t: time,
    step,
    hit,
    buf: isPitched(node) ? -1 : buf,
    fx,
    div,
    m: hit && inst !== 'flow' ? lastM : undefined,
  });
}

/** Tells the board that a link acts at the time. */
export function markPulse(band: Band, link: LinkRecord, time: number): void {
  const key = linkKey(link);
  const later = (band.pulses.get(key) ?? []).filter((t) => t >= nowT(band) - kept);
  band.pulses.set(key, [...later, time]);
}
