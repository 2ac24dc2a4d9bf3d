import { minute } from '~/base/durations';
import { clamp } from '~/base/numbers';

import { shareLeft } from '../heart/amounts';
import { bigramSimilarity } from '../words/likeness';
import type { HeldThought, Thought } from './thoughts';

/** What a servant keeps to itself while it answers. It gathers weight until an answer pours it out. */
type Held = readonly HeldThought[];

const halfLife = 30 * minute;

/** What a thought weighs of which nothing is known but that it was there. */
export const wordlessWeight = 2.2;

export const heldWeight = ({ weight, at }: HeldThought, now: number): number =>
  weight * shareLeft(at, now, halfLife);

export const strongestHeld = (held: Held, now: number): HeldThought | null =>
  held.toSorted((a, b) => heldWeight(b, now) - heldWeight(a, now))[0] ?? null;

const asHeld = ({ id, text, rating = wordlessWeight, at }: Thought): HeldThought => ({
  id,
  text,
  weight: rating,
  at,
});

/** What was kept back from answers. */
export const replyHeldThoughts = (pool: readonly Thought[]): Held =>
  pool.filter(({ origin }) => origin === 'reply').map(asHeld);

/** Also what the servant thought of the talk and of its wishes by itself. */
export const voiceableHeld = (pool: readonly Thought[]): Held =>
  pool
    .filter(
      ({ origin, source, text, rating }) =>
        origin === 'reply' ||
        ((source === 'conversation' || source === 'want') &&
          text.trim() !== '' &&
          rating !== undefined),
    )
    .map(asHeld);

const most = 5;

/** Keeps one more thought back: it adds to one like it, and all others fade a little. */
export function holdThought(
  held: Held,
  thought: Pick<HeldThought, 'text' | 'weight'>,
  now: number,
  newId: string,
): Held {
  const { text } = thought;
  const weight = clamp(thought.weight, 0.5, 5);
  const same = held.find((one) =>
    text === '' || one.text === '' ? text === one.text : bigramSimilarity(one.text, text) >= 0.45,
  );
  const next = held.map((one) => {
    const left = heldWeight(one, now);
    return one === same
      ? { ...one, text: text || one.text, weight: Math.min(9, left + 0.6 * weight), at: now }
      : { ...one, weight: 0.75 * left, at: now };
  });
  if (!same) next.push({ id: newId, text, weight, at: now });
  if (next.length <= most) return next;
  const strongest = new Set(next.toSorted((a, b) => b.weight - a.weight).slice(0, most));
  return next.filter((one) => strongest.has(one));
}

/** What is left to say weighs less once an answer has poured something out. */
export const easeHeld = (held: Held, now: number): Held =>
  held
    .map((one) => ({ ...one, weight: 0.7 * heldWeight(one, now), at: now }))
    .filter(({ weight }) => weight >= 0.4);
