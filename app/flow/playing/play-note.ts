import { clamp } from '~/base/numbers';

import { labStore } from '../song/device-choices';
import { activeEffect } from '../song/song-records';
import { intoEffect } from '../sound/effect-buses';
import { effectAmount, freezeNote, sagNote, shapeNote } from '../sound/note-shapes';
import { playBuffer } from '../sound/note-voice';
import type { EffectId } from '../tables/effect-names';
import { isPitched } from '../tables/instrument-names';
import { accent, barLength, bpmNow, phraseAt, stepLength, swungTime } from './bar-grid';
import { playOf, type SoundingBand } from './band';
import { openChannel } from './node-channel';
import {
  articulationOf,
  expressionGain,
  highNoteGain,
  holdsFermata,
  marksOf,
  tame,
  volumeOf,
} from './node-level';
import { playFigure, type DueNote } from './note-figures';
import { toneOf } from './node-tone';
import { loopHit } from './side-voices';
import { allowedAt, baseNote, inRange, stepIn } from './sounding-pitches';
import { widen } from './step-rules';

interface Wishes {
  /** Plays even where the music thins out. */
  readonly force?: boolean;
  readonly midi?: number;
  readonly gain?: number;
}

/** How likely a note is, as the music breathes. */
export const densityNow = ({ song, breath }: SoundingBand): number =>
  song.get().M.dens * Math.min(1, 0.45 + 1.1 * breath.density);

/** Plays a step of a node that has its own loop. False when it stays silent. */
export function emitNote(
  band: SoundingBand,
  { node, time }: Pick<DueNote, 'node' | 'time'>,
  { force = false, midi: wanted, gain: factor = 1 }: Wishes = {},
): boolean {
  if (node.part || node.sing) return false;
  const { draws, breath, section } = band;
  const isResting = breath.resting.has(node.id) || section.resting.has(node.id);
  if (!force && isResting && draws.random() > 0.35) return false;
  if (!force && draws.random() > densityNow(band)) return false;

  const fx = activeEffect(band.song.get(), node.fx);
  const isWide = labStore.get().wide && isPitched(node);
  const chosen = wanted ?? spreadNote(band, { node, time });
  const midi = isWide && node.inst !== 'drum' ? widen(band, node, chosen) : chosen;
  const play = playOf(band, node.id);
  const previous = play.lastMidi;
  play.lastMidi = midi;

  const { duck } = play;
  const isDucked = duck !== undefined && time >= duck.time && time < duck.time + duck.length;
  const gain =
    volumeOf(band, node, time) *
    expressionGain(band, node, time) *
    accent(band, time) *
    (0.88 + draws.random() * 0.12) *
    0.6 *
    (isResting ? 0.55 : 1) *
    factor *
    (isDucked ? 0.3 : 1) *
    (labStore.get().pink ? play.drift : 1) *
    (isWide ? highNoteGain(node, midi) : 1);
  const start = swungTime(band, time);
  const tone = toneOf(band, node, midi);
  const panner = openChannel(band, node, { width: 0.92, time: start, fx });
  const input = isWide ? tame(panner, node, midi) : panner;
  const note = { node, midi, tone, gain, time, start, fx, input };
  if (!playFigure(band, note)) playPlain(band, note, previous);
  return true;
}

/** The note of the node's height, or one near it if the mix spreads them. */
function spreadNote(band: SoundingBand, { node, time }: Pick<DueNote, 'node' | 'time'>): number {
  const midi = baseNote(band, node, time);
  const steps = Math.round((band.draws.random() * 2 - 1) * band.song.get().M.spread * 4);
  return inRange(stepIn(midi, steps, allowedAt(band, time)));
}

function playPlain(band: SoundingBand, note: DueNote, previous: number | undefined): void {
  const { sound } = band;
  const { node, midi, gain, start, input } = note;
  const { buffer, rate } = note.tone;
  const { vib = false, gliss } = marksOf(node);
  const whole = buffer.duration / rate;
  const duration = playedLength(band, note, whole);
  const second = activeEffect(band.song.get(), node.fx2);
  const has = (effect: EffectId) => effect === note.fx || effect === second;
  const shape = {
    time: start,
    duration: duration ?? whole,
    amount: effectAmount(node),
    stepLength: stepLength(band, node.div),
  };
  const destination = shapeNote(sound, input, { ...shape, has, bpm: bpmNow(band) });
  if (labStore.get().loopPlay && node.inst === 'glitch') {
    loopHit(band, note, destination);
  } else {
    const glide = gliss && previous !== undefined ? 2 ** ((previous - midi) / 12) : 1;
    const options = { duration, vib, glide: glide === 1 ? undefined : glide };
    const { source } = playBuffer(sound, buffer, start, rate, gain, destination, options);
    if (has('sag')) sagNote(source, { ...shape, rate });
  }
  addShadows(band, note, { duration, has, amount: shape.amount });
  if (node.inst === 'pad') {
    const above = toneOf(band, node, stepIn(midi, 1, allowedAt(band, note.time)));
    playBuffer(sound, above.buffer, start + 0.03, 1, gain * 0.6, destination, { duration });
  }
}

/** How long the note sounds; undefined for the whole sample. */
function playedLength(band: SoundingBand, { node, time }: DueNote, whole: number) {
  const step = stepLength(band, node.div);
  const { gate } = band.song.get().M;
  if (holdsFermata(band, node, time)) return undefined;
  if (marksOf(node).ped) {
    return clamp(
      (1 - phraseAt(band, time).fraction) * barLength(band) + 0.05,
      0.1,
      Math.max(0.1, whole),
    );
  }
  const art = articulationOf(node);
  if (art === 'marc') return Math.max(0.04, Math.min(whole, step * 0.55));
  if (art === 'stac') return Math.max(0.04, Math.min(whole, step * 0.35));
  if (art === 'ten') return Math.max(0.06, Math.min(whole, step * 0.98));
  return gate < 0.98 ? Math.max(0.012, whole * gate) : undefined;
}

interface Shadow {
  readonly duration: number | undefined;
  readonly has: (effect: EffectId) => boolean;
  readonly amount: number;
}

/** What some effects let sound beside the note. */
function addShadows(
  band: SoundingBand,
  { node, midi, tone: { buffer, rate }, gain, start, input }: DueNote,
  { duration, has, amount }: Shadow,
): void {
  const { sound } = band;
  const isRoomy = has('shimmer') || has('revverb');
  const reverb = isRoomy && intoEffect(sound, 'reverb');
  if (has('shimmer') && reverb) {
    playBuffer(sound, buffer, start + 0.03, rate * 2, gain * 0.3 * amount, reverb, { duration });
  }
  if (has('freeze')) freezeNote(sound, buffer, start, rate, gain * 0.45 * amount, input);
  if (has('revverb') && reverb) {
    const back = toneOf(band, node, midi, !node.rev);
    const whole = back.buffer.duration / back.rate;
    const length = Math.min(whole, barLength(band) / 2);
    const offset = (whole - length) * back.rate;
    const when = start + barLength(band) / 8;
    const level = gain * 0.55 * amount;
    playBuffer(sound, back.buffer, when, back.rate, level, reverb, { offset, duration: length });
  }
}
