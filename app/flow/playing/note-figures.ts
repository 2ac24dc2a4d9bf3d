import { clamp } from '~/base/numbers';

import { labStore } from '../song/device-choices';
import type { NodeRecord } from '../song/song-records';
import { playBuffer } from '../sound/note-voice';
import type { EffectId } from '../tables/effect-names';
import { isPitched } from '../tables/instrument-names';
import { bpmNow, stepLength } from './bar-grid';
import type { SoundingBand } from './band';
import { marksOf } from './node-level';
import { toneOf, type Tone } from './node-tone';
import { allowedAt, inScale, snap, stepIn } from './sounding-pitches';

/** A note that was decided on. */
export interface DueNote {
  readonly node: NodeRecord;
  readonly midi: number;
  readonly tone: Tone;
  readonly gain: number;
  /** Its place on the grid, and when it really begins. */
  readonly time: number;
  readonly start: number;
  readonly fx: EffectId;
  readonly input: AudioNode;
}

/** Plays the note as several, if its node does so. False: it is still to be played. */
export function playFigure(band: SoundingBand, note: DueNote): boolean {
  const { node, fx } = note;
  const { orn } = marksOf(node);
  if (node.arp && labStore.get().arp && isPitched(node) && node.inst !== 'drum') {
    arpeggio(band, note);
  } else if (fx === 'grain') {
    grainCloud(band, note);
  } else if (orn === 'tr' || orn === 'trem') {
    tremble(band, note, orn);
  } else {
    if (orn === 'grace') play(band, note, upperTone(band, note), -0.07, 0.06, 0.6);
    if (node.inst === 'saw') sawChord(band, note);
    else if (fx === 'stutter') stutter(band, note);
    else return false;
  }
  return true;
}

function play(
  { sound }: SoundingBand,
  { start, gain, input }: DueNote,
  { buffer, rate }: Tone,
  after: number,
  duration: number,
  level: number,
): void {
  playBuffer(sound, buffer, start + after, rate, gain * level, input, { duration });
}

/** Three allowed notes above one another, the note itself at the bottom. */
function stack(band: SoundingBand, { node, midi, time }: DueNote): Tone[] {
  const isAllowed = allowedAt(band, time);
  const lowest = snap(midi, isAllowed);
  return [0, 1, 2].map((up) => toneOf(band, node, stepIn(lowest, up, isAllowed)));
}

const gateOf = (band: SoundingBand): number => clamp(band.song.get().M.gate, 0.3, 1);

function arpeggio(band: SoundingBand, note: DueNote): void {
  const spacing = 0.034;
  const tones = stack(band, note);
  const length = stepLength(band, note.node.div) * gateOf(band) * 0.95;
  const count = clamp(Math.floor(length / spacing), 3, 24);
  for (let i = 0; i < count; i += 1) {
    const tone = tones[i % tones.length];
    if (tone) play(band, note, tone, i * spacing, spacing, 0.8);
  }
}

/** The neighbour above: the next note of the scale, or a grain a whole tone up. */
function upperTone(band: SoundingBand, { node, midi, tone }: DueNote): Tone {
  if (isPitched(node)) return toneOf(band, node, stepIn(midi, 1, inScale(band)));
  return { ...tone, rate: tone.rate * 2 ** (2 / 12) };
}

function tremble(band: SoundingBand, note: DueNote, ornament: 'tr' | 'trem'): void {
  const isTrill = ornament === 'tr';
  const spacing = isTrill ? 0.065 : 0.045;
  const length = Math.max(spacing * 3, stepLength(band, note.node.div) * 0.95);
  const count = clamp(Math.floor(length / spacing), 3, 24);
  const other = isTrill ? upperTone(band, note) : note.tone;
  for (let i = 0; i < count; i += 1) {
    const level = isTrill ? 0.85 : 1 - (i / count) * 0.4;
    play(band, note, i % 2 ? other : note.tone, i * spacing, spacing * 0.95, level);
  }
}

function sawChord(band: SoundingBand, note: DueNote): void {
  const length = Math.min(1.5, stepLength(band, note.node.div) * 1.8) * gateOf(band);
  for (const tone of stack(band, note)) play(band, note, tone, 0, Math.max(0.08, length), 0.5);
}

function stutter(band: SoundingBand, note: DueNote): void {
  const count = band.draws.pick([3, 4, 6]);
  const spacing = 7.5 / bpmNow(band);
  for (let i = 0; i < count; i += 1) {
    play(band, note, note.tone, i * spacing, spacing * 0.85, 1 - (i / count) * 0.45);
  }
}

function grainCloud(band: SoundingBand, note: DueNote): void {
  const { random, pick } = band.draws;
  const { buffer, rate } = note.tone;
  const count = 4 + Math.floor(random() * 7);
  const spacing = stepLength(band, note.node.div) / count;
  for (let i = 0; i < count; i += 1) {
    const duration = 0.012 + random() * 0.035;
    const when = note.start + i * spacing * (0.6 + random() * 0.5);
    const speed = rate * pick([0.5, 1, 1, 2]);
    const gain = note.gain * (1 - (i / count) * 0.5);
    const offset = random() * Math.max(0, buffer.duration - duration);
    playBuffer(band.sound, buffer, when, speed, gain, note.input, { offset, duration });
  }
}
