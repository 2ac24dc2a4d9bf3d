import type { LinkRecord, NodeRecord } from '../song/song-records';
import { isPitched } from '../tables/instrument-names';
import { audioNow, linkKey, playOf, type Band } from './band';

/** Seconds for which the board may still draw what is over. */
const kept = 1;

/** Tells the board what a node plays at the time. */
export function markPlayed(band: Band, node: NodeRecord, time: number, isHeard: boolean): void {
  const { step, steps, lastMidi } = playOf(band, node.id);
  const { buf, fx, div, inst } = node;
  // The last of the old steps may still sound.
  const old = steps.findIndex(({ time }) => time >= audioNow(band) - kept) - 1;
  if (old > 0) steps.splice(0, old);
  steps.push({
    time,
    step,
    isHeard,
    grain: isPitched(node) ? -1 : buf,
    fx,
    div,
    midi: isHeard && inst !== 'flow' ? lastMidi : undefined,
  });
}

/** Tells the board that a link acts at the time. */
export function markPulse(band: Band, link: LinkRecord, time: number): void {
  const key = linkKey(link);
  const later = (band.pulses.get(key) ?? []).filter((time) => time >= audioNow(band) - kept);
  band.pulses.set(key, [...later, time]);
}
