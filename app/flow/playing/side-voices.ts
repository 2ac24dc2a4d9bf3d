import { clamp } from '../harmony/pitch-sets';
import { kindBuf } from '../composing/new-node';
import { labStore } from '../song/device-choices';
import { bankSize } from '../song/grain-shapes';
import type { InstrumentId } from '../tables/instrument-names';
import { DIVISIONS } from '../tables/song-meters';
import { grainOf } from '../sound/grain-bank';
import { voice } from '../sound/note-voice';
import { nameWay } from '../sound/played-sounds';
import { noteBuf } from '../sound/rendered-notes';
import { bpmNow, stepDur, swingT } from './bar-grid';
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
  const { R } = band.draws;
  const play = playOf(band, node.id);
  const { duration: whole } = buffer;
  if (play.lw?.b !== buffer) {
    const w = clamp(whole * (0.08 + R() * 0.4), 0.008, Math.min(0.35, whole * 0.9));
    play.lw = { b: buffer, w, st: R() * Math.max(0, whole - w) };
  }
  const window = play.lw;
  const range = Math.max(0.001, whole - window.w);
  const isJump = R() < 0.04;
  window.st = isJump ? R() * range : (window.st + window.w * (0.15 + R() * 0.2)) % range;
  const gate = clamp(band.song.get().M.gate, 0.3, 1);
  voice(band.sound, buffer, start, rate, gain * 0.8, destination, {
    offset: window.st,
    duration: Math.max(0.03, stepDur(band, node.div) * gate * 0.98),
    loop: [window.st, window.st + window.w],
  });
}

const microDivision = (): number => {
  const { mDiv } = labStore.get();
  return DIVISIONS.find((division) => division === mDiv) ?? 16;
};

/** The time between two of the lab's small sounds. */
export const microStep = (band: SoundingBand): number => stepDur(band, microDivision());

/** Perhaps plays one of the lab's small sounds between the notes. */
export function microTick(band: SoundingBand, time: number): void {
  const { micro, sound, draws } = band;
  const { R } = draws;
  const lab = labStore.get();
  micro.next = time + microStep(band);
  micro.sound ??= newMicroSound(band);
  micro.drift = clamp(micro.drift + (R() - 0.5) * 0.3, -1, 1);
  const change = clamp(lab.mChg / 100 + (lab.mVar / 100) * micro.drift * 0.5, 0, 1);
  if (R() < change * 0.3) micro.sound = newMicroSound(band);
  if (R() < (lab.mDivChg / 100) * 0.05) {
    const mDiv = draws.pick(DIVISIONS);
    labStore.set((flags) => ({ ...flags, mDiv }));
  }
  if (R() >= lab.mTrig / 100) return;
  const { buffer, rate } = microTone(band, micro.sound, time);
  const pan = (R() * 2 - 1) * 0.7;
  const panner = new StereoPannerNode(sound.context, { pan });
  panner.connect(sound.pumpBus);
  nameWay(panner, { k: 'pan', pan });
  const gain = (lab.mVol / 100) * 0.5 * (0.8 + R() * 0.2);
  const duration = Math.min(micro.sound.length, (buffer.duration / rate) * 0.95);
  voice(sound, buffer, swingT(band, time), rate, gain, panner, { duration });
}

const microInstruments: readonly InstrumentId[] = ['bell', 'mallet', 'box', 'square', 'tri'];

function newMicroSound(band: SoundingBand): MicroSound {
  const { R, pick } = band.draws;
  const length = 0.015 + R() * 0.05;
  if (R() < 0.5) {
    const note = snap(60 + R() * 24, inScale(band));
    const { seed } = band.song.get();
    const grain = kindBuf(Math.floor(R() * bankSize), [0, 1, 5, 9, 10], seed);
    return { grain, rate: 2 ** ((note - 60) / 12), length };
  }
  const inst = pick(microInstruments);
  const duty = pick([0.125, 0.25, 0.5]);
  return { inst, duty, base: 72 + Math.floor(R() * 18), length };
}

function microTone(band: SoundingBand, micro: MicroSound, time: number): Tone {
  if ('grain' in micro) {
    return { buffer: grainOf(band.sound, micro.grain, false), rate: micro.rate };
  }
  const midi = snap(micro.base, allowedAt(band, time));
  return { buffer: noteBuf(band.sound, micro.inst, midi, false, micro.duty), rate: 1 };
}

const unskipped: ReadonlySet<string> = new Set<InstrumentId>(['flow', 'drum', 'pad', 'bowl']);

/** The time between two moments at which the disc may skip. */
export const skipStep = (band: SoundingBand): number => 30 / bpmNow(band);

/** Perhaps repeats a splinter of a note that sounded, as a skipping disc does. */
export function skipTick(band: SoundingBand, time: number): void {
  const { R, pick } = band.draws;
  band.skip.next = time + skipStep(band);
  if (band.section.sec === 'brk') return;
  if (R() >= clamp(labStore.get().skipP / 100, 0, 1) * 0.3) return;
  const heard = band.song.get().nodes.flatMap((node) => {
    const { lastM } = playOf(band, node.id);
    return node.mute || lastM === undefined || unskipped.has(node.inst) ? [] : [{ node, lastM }];
  });
  if (heard.length === 0) return;
  const { node, lastM } = pick(heard);
  const { buffer, rate } = toneOf(band, node, lastM);
  const width = 0.012 + R() * 0.05;
  const count = 3 + Math.floor(R() * 6);
  const left = Math.min(buffer.duration * 0.6, 0.35) - width * rate;
  let offset = R() * Math.max(0, left);
  const start = swingT(band, time);
  for (let i = 0; i < count; i += 1) {
    const gain = 0.3 * node.vol * (1 - (i / count) * 0.35);
    const options = { offset, duration: width * 0.96 };
    voice(band.sound, buffer, start + i * width, rate, gain, band.sound.pumpBus, options);
    if (R() >= 0.3) continue;
    const last = Math.max(0, buffer.duration - width * rate);
    offset = Math.min(last, offset + width * rate * (1 + R()));
  }
}
