import { clamp } from '~/base/numbers';

import { grainOfKind } from '../composing/new-node';
import { labStore } from '../song/device-choices';
import { bankSize } from '../song/grain-shapes';
import type { InstrumentId } from '../tables/instrument-names';
import { evenDivisions } from '../tables/song-meters';
import { grainOf } from '../sound/grain-bank';
import { playBuffer } from '../sound/note-voice';
import { nameWay } from '../sound/played-sounds';
import { noteBuffer } from '../sound/rendered-notes';
import { bpmNow, stepLength, swungTime } from './bar-grid';
import { playOf, type MicroSound, type SoundingBand } from './band';
import type { DueNote } from './note-figures';
import { toneOf, type Tone } from './node-tone';
import { allowedAt, inScale, snap } from './sounding-pitches';

/** Plays a part of a grain over and over; the part wanders through the grain from note to note. */
export function loopHit(
  band: SoundingBand,
  { node, tone: { buffer, rate }, start, gain }: DueNote,
  destination: AudioNode,
): void {
  const { random } = band.draws;
  const play = playOf(band, node.id);
  const { duration: whole } = buffer;
  if (play.loopWindow?.buffer !== buffer) {
    const width = clamp(whole * (0.08 + random() * 0.4), 0.008, Math.min(0.35, whole * 0.9));
    play.loopWindow = { buffer, width, start: random() * Math.max(0, whole - width) };
  }
  const window = play.loopWindow;
  const range = Math.max(0.001, whole - window.width);
  const isJump = random() < 0.04;
  window.start = isJump
    ? random() * range
    : (window.start + window.width * (0.15 + random() * 0.2)) % range;
  const gate = clamp(band.song.get().M.gate, 0.3, 1);
  playBuffer(band.sound, buffer, start, rate, gain * 0.8, destination, {
    offset: window.start,
    duration: Math.max(0.03, stepLength(band, node.div) * gate * 0.98),
    loop: [window.start, window.start + window.width],
  });
}

const microDivision = (): number => {
  const { mDiv } = labStore.get();
  return evenDivisions.find((division) => division === mDiv) ?? 16;
};

/** The time between two of the lab's small sounds. */
export const microStep = (band: SoundingBand): number => stepLength(band, microDivision());

/** Perhaps plays one of the lab's small sounds between the notes. */
export function microTick(band: SoundingBand, time: number): void {
  const { micro, sound, draws } = band;
  const { random } = draws;
  const lab = labStore.get();
  micro.next = time + microStep(band);
  micro.sound ??= newMicroSound(band);
  micro.drift = clamp(micro.drift + (random() - 0.5) * 0.3, -1, 1);
  const change = clamp(lab.mChg / 100 + (lab.mVar / 100) * micro.drift * 0.5, 0, 1);
  if (random() < change * 0.3) micro.sound = newMicroSound(band);
  if (random() < (lab.mDivChg / 100) * 0.05) {
    const mDiv = draws.pick(evenDivisions);
    labStore.set((flags) => ({ ...flags, mDiv }));
  }
  if (random() >= lab.mTrig / 100) return;
  const { buffer, rate } = microTone(band, micro.sound, time);
  const pan = (random() * 2 - 1) * 0.7;
  const panner = new StereoPannerNode(sound.context, { pan });
  panner.connect(sound.pumpBus);
  nameWay(panner, { k: 'pan', pan });
  const gain = (lab.mVol / 100) * 0.5 * (0.8 + random() * 0.2);
  const duration = Math.min(micro.sound.length, (buffer.duration / rate) * 0.95);
  playBuffer(sound, buffer, swungTime(band, time), rate, gain, panner, { duration });
}

const microInstruments: readonly InstrumentId[] = ['bell', 'mallet', 'box', 'square', 'tri'];

function newMicroSound(band: SoundingBand): MicroSound {
  const { random, pick } = band.draws;
  const length = 0.015 + random() * 0.05;
  if (random() < 0.5) {
    const note = snap(60 + random() * 24, inScale(band));
    const { seed } = band.song.get();
    const grain = grainOfKind(Math.floor(random() * bankSize), [0, 1, 5, 9, 10], seed);
    return { grain, rate: 2 ** ((note - 60) / 12), length };
  }
  const inst = pick(microInstruments);
  const duty = pick([0.125, 0.25, 0.5]);
  return { inst, duty, base: 72 + Math.floor(random() * 18), length };
}

function microTone(band: SoundingBand, micro: MicroSound, time: number): Tone {
  if ('grain' in micro) {
    return { buffer: grainOf(band.sound, micro.grain, false), rate: micro.rate };
  }
  const midi = snap(micro.base, allowedAt(band, time));
  return { buffer: noteBuffer(band.sound, micro.inst, midi, false, micro.duty), rate: 1 };
}

const unskipped: ReadonlySet<string> = new Set<InstrumentId>(['flow', 'drum', 'pad', 'bowl']);

/** The time between two moments at which the disc may skip. */
export const skipStep = (band: SoundingBand): number => 30 / bpmNow(band);

/** Perhaps repeats a splinter of a note that sounded, as a skipping disc does. */
export function skipTick(band: SoundingBand, time: number): void {
  const { random, pick } = band.draws;
  band.skip.next = time + skipStep(band);
  if (band.section.name === 'brk') return;
  if (random() >= clamp(labStore.get().skipP / 100, 0, 1) * 0.3) return;
  const heard = band.song.get().nodes.flatMap((node) => {
    const { lastMidi } = playOf(band, node.id);
    return node.mute || lastMidi === undefined || unskipped.has(node.inst)
      ? []
      : [{ node, lastMidi }];
  });
  if (heard.length === 0) return;
  const { node, lastMidi } = pick(heard);
  const { buffer, rate } = toneOf(band, node, lastMidi);
  const width = 0.012 + random() * 0.05;
  const count = 3 + Math.floor(random() * 6);
  const left = Math.min(buffer.duration * 0.6, 0.35) - width * rate;
  let offset = random() * Math.max(0, left);
  const start = swungTime(band, time);
  for (let i = 0; i < count; i += 1) {
    const gain = 0.3 * node.vol * (1 - (i / count) * 0.35);
    const options = { offset, duration: width * 0.96 };
    playBuffer(band.sound, buffer, start + i * width, rate, gain, band.sound.pumpBus, options);
    if (random() >= 0.3) continue;
    const last = Math.max(0, buffer.duration - width * rate);
    offset = Math.min(last, offset + width * rate * (1 + random()));
  }
}
