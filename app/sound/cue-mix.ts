import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { oscillate } from './oscillator';
import type { VoiceNote, VoicePlan } from './voice-plan';

/** Gives a cue's samples one after the other, before they get their place between left and right. */
export function createMix(plan: VoicePlan, rate: number): (time: number) => number {
  const { pack, cue, notes, brightness, bitDepth } = plan;
  const isZen = pack === 'zen';
  const attack = plan.loop ? Math.max(plan.attack, 0.0018) : plan.attack;
  const voices = notes.map((note) => ({ note, toneAt: createTone(note, plan, rate) }));
  const drawAir = createNoise(`${pack}:${cue}`);
  const materialsAt = createMaterials(plan);
  const smoothing = 1 - Math.exp((-2 * Math.PI * (520 + 4800 * brightness)) / rate);
  const steps = 2 ** bitDepth;
  let low = 0;

  return (time) => {
    let tone = 0;
    let breath = 0;
    let tick = 0;
    for (const { note, toneAt } of voices) {
      const { length, gain = 1 } = note;
      const since = time - note.at;
      if (since < 0 || since > length) continue;
      tone += toneAt(since) * envelope(since, length, attack, plan.decay) * gain;
      const fall = Math.max(2.35, 1.25 * plan.decay);
      breath += envelope(since, length, Math.min(0.004, attack), fall) * gain;
      tick += (1 - Math.exp(-800 * since)) * Math.exp(-since * (105 + 170 * brightness)) * gain;
    }

    const air = drawAir();
    low += (air - low) * smoothing;
    const high = air - low;
    const colour = high * (0.52 + 0.28 * brightness) + low * (0.18 - 0.08 * brightness);
    const noise = colour * plan.noise * Math.min(1.4, breath);
    const click = high * plan.transient * Math.min(1.35, tick);
    const materials = materialsAt(time);

    const mix = isZen
      ? 0.58 * tone + 0.1 * noise + 0.08 * click + 0.34 * materials
      : 0.62 * tone + 0.32 * noise + 0.3 * click;
    const stepped = bitDepth < 16 ? Math.round(mix * steps) / steps : mix;
    return isZen ? stepped : Math.tanh(1.2 * stepped) / Math.tanh(1.2);
  };
}

/** A line up and a curve down to silence at the note's end. */
function envelope(since: number, length: number, attack: number, decay: number): number {
  if (since < attack) return since / Math.max(attack, 0.0001);
  const left = 1 - (since - attack) / Math.max(length - attack, 0.0001);
  return Math.max(0, left) ** decay;
}

/** One note's waveform with its partials; must be asked for every sample in turn. */
function createTone(note: VoiceNote, plan: VoicePlan, rate: number): (since: number) => number {
  const { waveform, harmonics, fmRatio, fmDepth, elasticity } = plan;
  const { frequency, endFrequency, length } = note;
  const slide = endFrequency / frequency;
  let phase = 0;
  return (since) => {
    let current = frequency;
    if (slide !== 1) current *= slide ** (since / length);
    if (elasticity > 0) {
      const spring = elasticity * Math.exp(-19 * since) * Math.cos(2 * Math.PI * 12.5 * since);
      current *= 2 ** (spring / 12);
    }
    phase += (2 * Math.PI * current) / rate;
    const shift = fmDepth > 0 ? Math.sin(phase * fmRatio) * fmDepth * Math.exp(-7.5 * since) : 0;
    let tone = 0;
    for (const [ratio, amplitude] of harmonics) {
      const step = Math.min(0.49, (current * ratio) / rate);
      tone += oscillate(phase * ratio + shift, waveform, step) * amplitude;
    }
    return tone;
  };
}

/** Noise from -1 to 1 that is the same whenever the seed is. */
function createNoise(seed: string): () => number {
  const draw = mulberry32(fnv1a(seed));
  return () => draw() * 2 - 1;
}

/** Rustling paper, a brush, wood and a small bell, as far as the plan has them. */
function createMaterials(plan: VoicePlan): (time: number) => number {
  const { paper, brush, wood, chime } = plan;
  if (paper + brush + wood + chime === 0) return () => 0;
  const draw = createNoise(`${plan.pack}:${plan.cue}:materials`);
  let fine = 0;
  let middle = 0;
  let coarse = 0;
  return (time) => {
    const noise = draw();
    fine += (noise - fine) * 0.08;
    middle += (noise - middle) * 0.018;
    coarse += (noise - coarse) * 0.004;
    let sum = 0;
    for (const { at, length, frequency } of plan.notes) {
      const since = time - at;
      if (since < 0) continue;
      sum += (fine - middle) * paper * rustle(since, length);
      sum += (middle - coarse) * brush * stroke(since, length);
      sum += wood * knock(since, length, frequency);
      sum += chime * ring(since, length, frequency);
    }
    return sum;
  };
}

/** A soft swell with two crisp ticks in it. */
function rustle(since: number, length: number): number {
  const window = Math.min(length, 0.075, Math.max(0.028, 0.62 * length));
  if (since > window) return 0;
  const part = since / window;
  const first = Math.exp(-(((since - 0.24 * window) / 0.003) ** 2));
  const second = Math.exp(-(((since - 0.64 * window) / 0.005) ** 2));
  const ticks = 0.16 + 0.52 * first + 0.24 * second;
  return Math.sin(Math.PI * part) ** 1.1 * (1 - 0.48 * part) * ticks;
}

function stroke(since: number, length: number): number {
  const window = Math.min(length, 0.11, Math.max(0.045, 0.95 * length));
  if (since > window) return 0;
  const part = since / window;
  return Math.sin(Math.PI * part) ** 1.3 * (0.42 + 0.08 * part);
}

function knock(since: number, length: number, frequency: number): number {
  const window = Math.min(length, 0.22, Math.max(0.09, 0.8 * length));
  if (since > window) return 0;
  const turn = 2 * Math.PI * frequency * since;
  const tone = Math.sin(0.31 * turn) + 0.34 * Math.sin(0.47 * turn + 0.3);
  return tone * (1 - Math.exp(-480 * since)) * Math.exp(-18 * since) * damp(window - since);
}

function ring(since: number, length: number, frequency: number): number {
  const window = Math.min(length, 0.42, Math.max(0.16, 1.25 * length));
  if (since > window) return 0;
  const turn = 2 * Math.PI * frequency * since;
  const tone = Math.sin(2.01 * turn) + 0.28 * Math.sin(3.87 * turn + 0.4);
  return tone * (1 - Math.exp(-520 * since)) * Math.exp(-7.4 * since) * damp(window - since);
}

/** What still sounds when its time is up would end with a click. */
const damp = (left: number): number => Math.min(1, left / 0.004);
