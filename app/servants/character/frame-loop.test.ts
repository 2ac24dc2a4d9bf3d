import { afterEach, expect, test, vi } from 'vitest';

import type { ServantSpeech } from '~/guild/voice/speech-record';

import { FigureMotion, newLife } from './frame-loop';

afterEach(() => void vi.restoreAllMocks());

const calm = { p: 0, a: 0, d: 0, at: 0 };
const speech: ServantSpeech = {
  at: 1,
  servant: 'ari',
  name: '아리',
  text: '안녕',
  speaking: true,
  lipsync: 'level',
};

/** The frame after so many seconds. */
const after = (motion: FigureMotion, life: ReturnType<typeof newLife>, from: number, s: number) => {
  let frame = motion.step(life, 0, from);
  for (let step = 1; step <= s * 30; step++) {
    frame = motion.step(life, 1 / 30, from + (step * 1_000) / 30);
  }
  return frame;
};

test.each([
  [1, 1, 0.6],
  [0, 0.55, 0.33],
])('a happy line of strength %d shows at %d, and fades to %d', (strength, first, last) => {
  const life = { ...newLife(calm), mood: 'happy' as const, strength, moodAt: 1_000 };
  const motion = new FigureMotion();
  expect(motion.step(life, 0, 1_000)).toMatchObject({ mood: 'happy', moodWeight: first });
  expect(motion.step(life, 0, 31_000).moodWeight).toBeCloseTo(last);
});

test('the mouth follows the voice, moves by itself without one, and closes', () => {
  const life = { ...newLife(calm), speech, level: 0.5 };
  const motion = new FigureMotion();
  expect(after(motion, life, 0, 1).mouth).toBeCloseTo(0.55);
  life.speech = { ...speech, lipsync: 'fake' };
  const mouths = Array.from({ length: 90 }, () => motion.step(life, 1 / 30, 2_000).mouth);
  expect(Math.max(...mouths)).toBeGreaterThan(0.3);
  expect(Math.max(...mouths)).toBeLessThan(0.8);
  expect(Math.min(...mouths)).toBeGreaterThanOrEqual(0);
  life.speech = { ...speech, speaking: false, lipsync: 'none' };
  expect(after(motion, life, 9_000, 1).mouth).toBeLessThan(0.01);
});

test('a poke makes it start, and it comes to rest again', () => {
  const life = { ...newLife(calm), pokedAt: 60_000 };
  const motion = new FigureMotion();
  expect(after(motion, life, 60_000, 0.4).body.pitch).toBeLessThan(-0.08);
  expect(after(motion, life, 60_500, 3).body.pitch).toBeCloseTo(0, 2);
});

test('it looks at the pointer while that is near, and up while it thinks', () => {
  const life = { ...newLife(calm), gaze: { x: -2, y: 0.5 }, nearAt: 10_000 };
  const motion = new FigureMotion();
  expect(after(motion, life, 10_000, 2)).toMatchObject({ eyeX: expect.closeTo(-1) });
  life.speech = { ...speech, speaking: false, thinking: true };
  life.isShown = true;
  expect(after(motion, life, 12_000, 2)).toMatchObject({
    eyeX: expect.closeTo(0.35),
    eyeY: expect.closeTo(0.45),
  });
});
