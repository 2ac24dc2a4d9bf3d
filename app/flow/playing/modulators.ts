import { clamp } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import { labStore } from '../song/device-choices';
import { byId, type NodeRecord } from '../song/song-records';
import { isDevice, isModulator, LFO_BARS } from '../tables/device-names';
import { barDur } from './bar-grid';
import { nowT, playOf, type Band } from './band';
import { markPulse } from './board-marks';

const periodOf = ({ y }: NodeRecord): number =>
  memberAt(LFO_BARS, clamp(Math.floor(y * LFO_BARS.length), 0, LFO_BARS.length - 1));

/** How far a random modulator's values lie apart. */
const rangeOf = ({ y }: NodeRecord): number => clamp(1.15 - y, 0.2, 1);

/** What a modulator gives at the time, from 0 to 1. */
export function ctrlVal(band: Band, node: NodeRecord, time: number): number {
  if (node.part === 'lfo') {
    const waves = (time - band.g0) / (periodOf(node) * barDur(band));
    return 0.5 + 0.5 * Math.sin(2 * Math.PI * waves);
  }
  return band.nodes.get(node.id)?.rolls?.findLast(({ t }) => t <= time)?.v ?? 0.5;
}

export const ctrlLabel = (node: NodeRecord): string =>
  node.part === 'lfo' ? `${periodOf(node)}마디` : `폭 ${Math.round(rangeOf(node) * 100)}`;

/** A step of a modulator: a random one rolls its next value. */
export function ctrlStep(band: Band, node: NodeRecord, time: number, isOn: boolean): void {
  if (node.part !== 'rand' || !isOn) return;
  const v = clamp(0.5 + (band.world.random() - 0.5) * rangeOf(node), 0, 1);
  const play = playOf(band, node.id);
  const rolls = [...(play.rolls ?? []), { t: time, v }];
  // What counts now stays, with all that is still to come.
  const current = rolls.findLastIndex(({ t }) => t <= nowT(band));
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
function modsOf(band: Band, { id }: NodeRecord, time: number) {
  if (!labStore.get().ctrl) return [];
  const song = band.song.get();
  return song.links.flatMap(({ type, a, b, w = 0.5 }) => {
    const source = type === 'mod' && b === id ? byId(song, a) : undefined;
    if (!source || source.mute || !isModulator(source.part)) return [];
    return [{ v: ctrlVal(band, source, time), w }];
  });
}

/** What modulators leave of a node's volume. */
export const modGain = (band: Band, node: NodeRecord, time: number = nowT(band) + 0.05): number =>
  modsOf(band, node, time).reduce((gain, { v, w }) => gain * (1 - 0.7 * w * (1 - v)), 1);

/** By how much modulators raise or lower a device's cutoff. */
export const modFreq = (band: Band, node: NodeRecord, time: number): number =>
  modsOf(band, node, time).reduce((ratio, { v, w }) => ratio * 2 ** ((v - 0.5) * 2 * w), 1);
