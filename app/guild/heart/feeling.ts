import { minute } from '~/base/durations';
import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { servantValues } from '../people/servant-values';
import { shareLeft } from './amounts';
import { isMood, moodVector, moodVectors, type FeelingVector, type Mood } from './moods';

/** How a servant feels for now: pleasure, arousal and dominance, fading since `at`. */
export interface Feeling {
  readonly p: number;
  readonly a: number;
  readonly d: number;
  /** 0 when nothing has moved the servant yet. */
  readonly at: number;
}

const calm: Feeling = { p: 0, a: 0, d: 0, at: 0 };
const halfLife = 20 * minute;

/** What moves a servant, where to and how strongly. */
const events = {
  kind: { to: [0.6, 0.4, 0.1], weight: 0.4 },
  rude: { to: [-0.6, 0.4, 0.3], weight: 0.5 },
  quest: { to: [0.6, 0.3, 0.5], weight: 0.4 },
  closer: { to: [0.5, 0.3, 0.1], weight: 0.35 },
  apart: { to: [-0.4, -0.1, -0.3], weight: 0.35 },
} as const satisfies Readonly<Record<string, { to: FeelingVector; weight: number }>>;

/** Also the servant's own moods move it, a little. */
type FeelingEvent = keyof typeof events | Mood;

export function readFeeling(saved: unknown): Feeling {
  const { p, a, d, at } = fieldsOf(saved);
  const part = (value: unknown) => clamp(numberOr(value, 0), -1, 1);
  return { p: part(p), a: part(a), d: part(d), at: numberOr(at, 0) };
}

export function decayFeeling({ p, a, d, at }: Feeling, now: number): Feeling {
  const left = shareLeft(at, now, halfLife);
  return { p: p * left, a: a * left, d: d * left, at: now };
}

/** The feeling after something drew it towards `to`. */
export function pulledFeeling(
  feeling: Feeling,
  to: FeelingVector,
  weight: number,
  now: number,
): Feeling {
  const { p, a, d } = decayFeeling(feeling, now);
  const pull = clamp(weight, 0, 0.9);
  const towards = (from: number, end: number) => clamp(from + pull * (end - from), -1, 1);
  return { p: towards(p, to[0]), a: towards(a, to[1]), d: towards(d, to[2]), at: now };
}

export function nudgedFeeling(
  feeling: Feeling,
  event: FeelingEvent,
  now: number,
  sensitivity = 1,
): Feeling {
  const { to, weight } = isMood(event) ? { to: moodVectors[event], weight: 0.15 } : events[event];
  return pulledFeeling(feeling, to, weight * sensitivity, now);
}

function shiftedPleasure(feeling: Feeling, change: number, now: number): Feeling {
  const decayed = decayFeeling(feeling, now);
  return { ...decayed, p: clamp(decayed.p + change, -1, 1) };
}

/** Below this a feeling is none. */
export const leastFeeling = 0.15;

/** The face of a servant that says nothing, and how strongly it shows; null for a calm one. */
export function moodFromFeeling(
  feeling: Feeling,
  now: number,
): { readonly mood: Mood; readonly weight: number } | null {
  const { p, a, d } = decayFeeling(feeling, now);
  const strength = Math.hypot(p, a, d);
  if (strength < leastFeeling) return null;
  let best: { readonly mood: Mood; readonly likeness: number } | undefined;
  for (const mood of Object.keys(moodVectors).filter(isMood)) {
    const vector = moodVector(mood) ?? [0, 0, 0];
    const length = Math.hypot(...vector);
    if (length === 0) continue;
    const likeness = (p * vector[0] + a * vector[1] + d * vector[2]) / (length * strength);
    if (!best || likeness > best.likeness) best = { mood, likeness };
  }
  return best ? { mood: best.mood, weight: Math.min(0.4, 1.2 * strength) } : null;
}

const feelings = servantValues('vesk-servant-feeling-v1', readFeeling, calm);

/** As it was at its last change; `decayFeeling` brings it to now. */
export const getFeeling = feelings.get;
export const useFeeling = feelings.use;

/** `sensitivity` comes from the servant's character. */
export function nudgeFeeling(servantId: string, event: FeelingEvent, sensitivity = 1): void {
  const now = Date.now();
  feelings.change(servantId, (feeling) => nudgedFeeling(feeling, event, now, sensitivity));
}

export function pullFeeling(servantId: string, to: FeelingVector, weight: number): void {
  const now = Date.now();
  feelings.change(servantId, (feeling) => pulledFeeling(feeling, to, weight, now));
}

export function shiftPleasure(servantId: string, change: number): void {
  const now = Date.now();
  feelings.change(servantId, (feeling) => shiftedPleasure(feeling, change, now));
}
