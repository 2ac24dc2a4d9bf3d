import { expect, it } from 'vitest';

import { Turntable } from './turntable';

const rate = 8000;

/** Plays a rising tone past the record. Each of `moves` is done at its time in seconds. */
function listen(seconds: number, moves: Readonly<Record<number, (record: Turntable) => void>>) {
  const record = new Turntable(rate);
  const heard = new Float32Array(seconds * rate);
  const music = heard.map((_, frame) => Math.sin((2 * Math.PI * pitchAt(frame) * frame) / rate));
  const block = 80;
  for (let from = 0; from < heard.length; from += block) {
    moves[from / rate]?.(record);
    record.play([music.subarray(from, from + block)], [heard.subarray(from, from + block)], block);
  }
  return { heard, music };
}

/** Another pitch each second. */
const pitchAt = (frame: number): number => 200 * (1 + Math.floor(frame / rate));

/** How often the sound rises through 0 in a second. */
function pitchOf(samples: Float32Array, from: number, to: number): number {
  const part = samples.subarray(from * rate, to * rate);
  const rises = part.filter((value, frame) => value >= 0 && (part[frame - 1] ?? 0) < 0);
  return rises.length / (to - from);
}

it('lets the music pass until a hand takes the record, and again after it let go', () => {
  const { heard, music } = listen(4, {
    1: (record) => record.turn(-3),
    2: (record) => record.hold(true),
    2.5: (record) => record.hold(false),
  });
  expect(heard.subarray(0, 2 * rate)).toEqual(music.subarray(0, 2 * rate));
  expect(heard.subarray(3.5 * rate)).toEqual(music.subarray(3.5 * rate));
  // Held, but not moved, it goes on.
  expect(pitchOf(heard, 2.1, 2.5)).toBeCloseTo(600, -1);
});

it('plays what it holds at the speed of the hand, also backwards, and is silent when it rests', () => {
  const turn = (speed: number) => (record: Turntable) => {
    record.hold(true);
    record.turn(speed);
  };
  const { heard } = listen(4, { 2: turn(0), 2.5: turn(-1), 3: turn(-2), 3.5: turn(2) });
  expect(heard.subarray(2.3 * rate, 2.5 * rate).every((value) => Math.abs(value) < 0.01)).toBe(
    true,
  );
  expect(pitchOf(heard, 2.6, 2.9)).toBeCloseTo(400, -1);
  expect(pitchOf(heard, 3.1, 3.2)).toBeCloseTo(800, -1);
  expect(pitchOf(heard, 3.4, 3.5)).toBeCloseTo(400, -1);
  expect(pitchOf(heard, 3.8, 3.95)).toBeCloseTo(800, -1);
});

it('never runs out of its memory', () => {
  const { heard } = listen(12, {
    1: (record) => {
      record.hold(true);
      record.turn(-100);
    },
    9: (record) => record.turn(100),
  });
  expect(heard.every((value) => Math.abs(value) < 2.5)).toBe(true);
});
