import { clamp } from '~/base/numbers';

import { labStore } from '../song/device-choices';
import type { NodeRecord } from '../song/song-records';
import { putBefore } from '../sound/played-sounds';
import { dynamicLevels, type Articulation } from '../tables/playing-marks';
import { accent, barLength, phraseAt, stepLength } from './bar-grid';
import { playOf, type Band } from './band';
import { modulatedGain } from './modulators';

/** What the lab's expression marks ask of a node; nothing while they are off. */
export const marksOf = (node: NodeRecord): Partial<NodeRecord> => (labStore.get().expr ? node : {});

/** A node's own gain, as modulators leave it at the time. */
export function volumeOf(band: Band, node: NodeRecord, time?: number): number {
  const { dyn } = marksOf(node);
  return (dyn ? dynamicLevels[dyn] : node.vol) * modulatedGain(band, node, time);
}

export const articulationOf = (node: NodeRecord): Articulation | undefined => marksOf(node).art;

/** What accents, hairpins and fermatas make of a note's gain. */
export function expressionGain(band: Band, node: NodeRecord, time: number): number {
  const { hair } = marksOf(node);
  const { share } = phraseAt(band, time);
  const hairpin = hair === 'cresc' ? 0.5 + 0.85 * share : hair === 'dim' ? 1.35 - 0.85 * share : 1;
  return accentGain(band, node, time) * hairpin * (holdsFermata(band, node, time) ? 1.15 : 1);
}

function accentGain(band: Band, node: NodeRecord, time: number): number {
  const art = articulationOf(node);
  if (art === 'acc') return accent(band, time) >= 1 ? 1.5 : 0.85;
  if (art === 'marc') return 1.45;
  return art === 'ten' ? 1.08 : 1;
}

/** Whether a fermata holds this note: the node's last one in a phrase. */
export const holdsFermata = (band: Band, node: NodeRecord, time: number): boolean =>
  marksOf(node).ferm === true && phraseAt(band, time).isLast && isLastInBar(band, node, time);

/** Whether the node's pattern has nothing more to play in the bar. */
function isLastInBar(band: Band, node: NodeRecord, time: number): boolean {
  const step = stepLength(band, node.div);
  const rest = (1 - phraseAt(band, time).fraction) * barLength(band);
  const from = playOf(band, node.id).step;
  for (let ahead = 1; ahead * step < rest - 1e-4 && ahead <= node.len; ahead += 1) {
    if (node.pat & (1 << ((from + ahead) % node.len))) return false;
  }
  return true;
}

/** Whether everybody takes a breath: the last quarter of a phrase, if the song says so. */
export function breathRest(band: Band, time: number): boolean {
  if (!labStore.get().expr || !band.song.get().breathMark) return false;
  const { isLast, fraction } = phraseAt(band, time);
  return isLast && fraction >= 0.75 - 1e-6;
}

/** Bells and music boxes sound an octave above their notes. */
export const ringsUp = ({ inst }: NodeRecord): boolean => inst === 'bell' || inst === 'box';

const heardNote = (node: NodeRecord, midi: number): number => (ringsUp(node) ? midi + 12 : midi);

/** High notes are softer. */
export const highNoteGain = (node: NodeRecord, midi: number): number =>
  clamp(1 - (heardNote(node, midi) - 72) * 0.018, 0.6, 1);

/** Very high notes go through a low-pass: its input, or the destination itself. */
export function tame(destination: AudioNode, node: NodeRecord, midi: number): AudioNode {
  const heard = heardNote(node, midi);
  if (heard <= 76) return destination;
  const frequency = clamp(9000 - (heard - 76) * 280, 3200, 9000);
  const filter = new BiquadFilterNode(destination.context, { type: 'lowpass', frequency, Q: 0.5 });
  return putBefore(destination, filter, frequency);
}
