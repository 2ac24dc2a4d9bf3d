import { clamp } from '~/base/numbers';

import { memberAt } from '../harmony/weighted-choice';
import { labStore } from '../song/device-choices';
import { byId, type NodeRecord } from '../song/song-records';
import { barsOfWave, isDevice, isModulator } from '../tables/device-names';
import { barLength } from './bar-grid';
import { audioNow, playOf, type Band } from './band';
import { markPulse } from './board-marks';

const periodOf = ({ y }: NodeRecord): number =>
  memberAt(barsOfWave, clamp(Math.floor(y * barsOfWave.length), 0, barsOfWave.length - 1));

/** How far a random modulator's values lie apart. */
const rangeOf = ({ y }: NodeRecord): number => clamp(1.15 - y, 0.2, 1);

/** What a modulator gives at the time, from 0 to 1. */
export function modulatorValue(band: Band, node: NodeRecord, time: number): number {
  if (node.part === 'lfo') {
    const waves = (time - band.gridStart) / (periodOf(node) * barLength(band));
    return 0.5 + 0.5 * Math.sin(2 * Math.PI * waves);
  }
  return band.nodes.get(node.id)?.rolls?.findLast(({ time: start }) => start <= time)?.value ?? 0.5;
}

export const modulatorLabel = (node: NodeRecord): string =>
  node.part === 'lfo' ? `${periodOf(node)}마디` : `폭 ${Math.round(rangeOf(node) * 100)}`;

/** A step of a modulator: a random one rolls its next value. */
export function modulatorStep(band: Band, node: NodeRecord, time: number, isOn: boolean): void {
  if (node.part !== 'rand' || !isOn) return;
  const value = clamp(0.5 + (band.world.random() - 0.5) * rangeOf(node), 0, 1);
  const play = playOf(band, node.id);
  const rolls = [...(play.rolls ?? []), { time, value }];
  // What counts now stays, with all that is still to come.
  const current = rolls.findLastIndex(({ time }) => time <= audioNow(band));
  play.rolls = rolls.slice(Math.max(0, current));
  for (const link of band.song.get().links) {
    if (link.type === 'mod' && link.a === node.id) markPulse(band, link, time);
  }
}

/** What modulators move of a node, as a word; null when they can't be wired to it. */
export function portOf({ part }: NodeRecord): string | null {
  if (part === 'filter') return '높이';
  if (part === 'room') return '밝기';
  return isDevice(part) || isModulator(part) ? null : '음량';
}

/** The values of the modulators that move a node, and how strongly each does. */
function modulatorsOf(band: Band, { id }: NodeRecord, time: number) {
  if (!labStore.get().ctrl) return [];
  const song = band.song.get();
  return song.links.flatMap(({ type, a, b, w: strength = 0.5 }) => {
    const source = type === 'mod' && b === id ? byId(song, a) : undefined;
    if (!source || source.mute || !isModulator(source.part)) return [];
    return [{ value: modulatorValue(band, source, time), strength }];
  });
}

/** What modulators leave of a node's volume. */
export const modulatedGain = (
  band: Band,
  node: NodeRecord,
  time: number = audioNow(band) + 0.05,
): number =>
  modulatorsOf(band, node, time).reduce(
    (gain, { value, strength }) => gain * (1 - 0.7 * strength * (1 - value)),
    1,
  );

/** By how much modulators raise or lower a device's cutoff. */
export const modulatedCutoff = (band: Band, node: NodeRecord, time: number): number =>
  modulatorsOf(band, node, time).reduce(
    (ratio, { value, strength }) => ratio * 2 ** ((value - 0.5) * 2 * strength),
    1,
  );
