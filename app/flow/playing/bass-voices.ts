import { noteHz } from '../instruments/signal-kit';
import { grainKinds } from '../song/grain-shapes';
import { grainOf } from '../sound/grain-bank';
import { curveOf } from '../sound/node-kit';
import { keepVoice, playBuffer } from '../sound/note-voice';
import { noteBuffer } from '../sound/rendered-notes';
import type { BassInstrument } from '../tables/instrument-names';
import { barLength, sixteenth } from './bar-grid';
import type { BassTail, SoundingBand } from './band';
import type { BassNote } from './bass-line';

/** The bass voices that play a rendered note: whose, how loud, and what they end when they begin. */
export const bassSamples: Readonly<
  Partial<
    Record<
      BassInstrument,
      {
        readonly inst: string;
        readonly level: number;
        readonly ends?: 'string' | 'saw';
        /** Seconds in which the note before fades. */
        readonly fade?: number;
      }
    >
  >
> = {
  piano: { inst: 'piano', level: 1 },
  tri: { inst: 'tri', level: 1.6 },
  roll: { inst: 'rbass', level: 1.1 },
  mallet: { inst: 'mallet', level: 1.3 },
  slap: { inst: 'slap', level: 1.15, ends: 'string', fade: 0.015 },
  finger: { inst: 'finger', level: 1, ends: 'string', fade: 0.015 },
  string: { inst: 'bstring', level: 1.05, ends: 'string', fade: 0.04 },
  sawb: { inst: 'sawb', level: 0.9, ends: 'saw', fade: 0.03 },
};

/** Plays a bass note with the song's bass. */
export function playBassNote(
  band: SoundingBand,
  { midi, level, isDownbeat, length = 0 }: BassNote,
  time: number,
  destination: AudioNode,
): void {
  const { sound } = band;
  const { bassInst, seed } = band.song.get();
  const sample = bassSamples[bassInst];
  if (sample) {
    const gain = level * sample.level;
    const buffer = noteBuffer(sound, sample.inst, midi, false);
    const duration = heldLength(band, length);
    const { source, envelope } = playBuffer(sound, buffer, time, 1, gain, destination, {
      duration,
    });
    if (!sample.ends) return;
    const end = time + (duration ?? buffer.duration);
    const fades = duration === undefined ? end : time + 0.7 * duration;
    const tail = { time, source, gain: envelope, level: gain, hz: 0, end, fades };
    endTail(band.bassTails.get(sample.ends), time, sample.fade ?? 0);
    band.bassTails.set(sample.ends, tail);
  } else if (bassInst === 'thud') {
    const buffer = grainOf(sound, thudGrain(seed), false);
    playBuffer(sound, buffer, time, 2 ** ((midi - 48) / 12), level * 1.4, destination);
  } else if (bassInst === 'drone') {
    if (isDownbeat) droneNote(band, noteHz(midi), time, barLength(band) + 0.6, destination);
  } else {
    subBass(band, { midi, level, isDownbeat }, time, destination);
  }
}

/** How long the bass holds a note; undefined where it lets it ring. */
function heldLength(band: SoundingBand, length: number): number | undefined {
  const { bassInst } = band.song.get();
  if (bassInst === 'roll') return sixteenth(band) * 0.8;
  const isPlucked = bassInst === 'slap' || bassInst === 'finger';
  return isPlucked && length > 0 ? Math.max(0.04, length * 0.92) : undefined;
}

/** Lets a note go when the next one begins. */
function endTail(tail: BassTail | undefined, time: number, fade: number): void {
  if (!tail || tail.time >= time || tail.end <= time) return;
  const { level, end, fades = end } = tail;
  const { gain } = tail.gain;
  gain.cancelScheduledValues(time);
  // Its own end may have begun.
  gain.linearRampToValueAtTime(time > fades ? (level * (end - time)) / (end - fades) : level, time);
  gain.linearRampToValueAtTime(0, time + fade);
  tail.source.stop(time + fade + 0.01);
}

/** The first thud of the bank, else its first buzz. */
function thudGrain(seed: string): number {
  const kinds = grainKinds(seed);
  const [thud, buzz] = [kinds.indexOf(6), kinds.indexOf(4)];
  return thud >= 0 ? thud : Math.max(0, buzz);
}

/** A note that comes while the last one sounds glides from it. */
function subBass(band: SoundingBand, note: BassNote, time: number, destination: AudioNode): void {
  const hz = noteHz(note.midi);
  const length = Math.min(1.6, barLength(band) * 0.9);
  const last = band.bassTails.get('sub');
  const isGlide = last !== undefined && last.end > time;
  if (isGlide) {
    last.gain.gain.cancelScheduledValues(time);
    last.gain.gain.setTargetAtTime(0, time, 0.012);
    last.source.stop(time + 0.08);
  }
  const from = isGlide ? last.hz : undefined;
  const tail = subNote(band, { hz, from, gain: note.level, length }, time, destination);
  band.bassTails.set('sub', { ...tail, time, level: note.level, hz, end: time + length });
}

const softClip = (value: number): number => Math.tanh(1.8 * value);

interface SubNote {
  readonly hz: number;
  /** Where the pitch comes from; a fresh note drops by an octave. */
  readonly from: number | undefined;
  readonly gain: number;
  readonly length: number;
}

/** A deep tone that bends to its pitch. */
export function subNote(
  { sound }: SoundingBand,
  { hz, from, gain: level, length }: SubNote,
  time: number,
  destination: AudioNode,
): Pick<BassTail, 'source' | 'gain'> {
  const { context } = sound;
  const start = Math.max(time, context.currentTime);
  sound.listener?.({
    kind: 'sub',
    time: start,
    hz,
    gain: level,
    duration: length,
    from: from ?? 0,
  });
  const source = new OscillatorNode(context, { frequency: from ?? 2 * hz });
  source.frequency.setValueAtTime(from ?? 2 * hz, start);
  source.frequency.exponentialRampToValueAtTime(hz, start + (from ? 0.08 : 0.035));
  const gain = new GainNode(context, { gain: 0 });
  gain.gain.setValueAtTime(0, start);
  gain.gain.linearRampToValueAtTime(level * 1.5, start + 0.005);
  gain.gain.setTargetAtTime(0, start + 0.35 * length, 0.3 * length);
  source
    .connect(new WaveShaperNode(context, { curve: curveOf(1024, softClip) }))
    .connect(gain)
    .connect(destination);
  source.start(start);
  source.stop(start + length + 0.4);
  keepVoice(sound, source, gain, start);
  return { source, gain };
}

/** A long tone with its octave, which fades in and out. */
export function droneNote(
  { sound }: SoundingBand,
  hz: number,
  time: number,
  length: number,
  destination: AudioNode,
): void {
  const { context } = sound;
  const start = Math.max(time, context.currentTime);
  const level = 0.16;
  sound.listener?.({ kind: 'drn', time: start, hz, duration: length });
  const gain = new GainNode(context, { gain: 0 });
  gain.gain.setValueAtTime(0, start);
  gain.gain.linearRampToValueAtTime(level, start + 0.35);
  gain.gain.setValueAtTime(level, start + length - 0.6);
  gain.gain.linearRampToValueAtTime(0, start + length);
  gain.connect(destination);
  for (const [frequency, share] of [
    [hz, 1],
    [2 * hz, 0.25],
  ] as const) {
    const source = new OscillatorNode(context, { frequency });
    source.connect(new GainNode(context, { gain: share })).connect(gain);
    source.start(start);
    source.stop(start + length + 0.05);
    keepVoice(sound, source, gain, start);
  }
}
