import { expect, test } from 'vitest';

import { BeatTracker, GrooveClock } from './beat-tracker';

/** Plays clicks at a tempo, from one second to another. Returns the beats that the tracker told. */
function play(tracker: BeatTracker, bpm: number, from: number, to: number): number[] {
  const beats: number[] = [];
  const period = 60 / bpm;
  for (let tick = Math.round(from * 50); tick < to * 50; tick++) {
    const time = tick / 50;
    const sinceClick = (time - from) % period;
    if (tracker.push(sinceClick < 0.02 ? 1 : 0.02, 0.1, time)) beats.push(time);
  }
  return beats;
}

const tempo = (tracker: BeatTracker) => 60 / tracker.period;

test.each([75, 90, 128, 160])('%i clicks a minute are followed', (bpm) => {
  const tracker = new BeatTracker();
  const beats = play(tracker, bpm, 0, 20);
  expect(Math.abs(tempo(tracker) - bpm)).toBeLessThan(2);
  expect(tracker.confidence).toBeGreaterThan(0.7);
  // Once it has the tempo, a beat falls on each click.
  const late = beats.slice(-8).map((time) => {
    const phase = (time * bpm) / 60;
    return Math.abs(phase - Math.round(phase)) * (60 / bpm);
  });
  expect(Math.max(...late)).toBeLessThan(0.05);
});

test('a steady tempo outlasts what is akin to it, and gives way to another one', () => {
  const tracker = new BeatTracker();
  play(tracker, 90, 0, 12);
  // Heard as the same music in other parts.
  play(tracker, 135, 12, 24);
  expect(tempo(tracker)).toBeCloseTo(90, 0);
  play(tracker, 112, 24, 40);
  expect(tempo(tracker)).toBeCloseTo(112, 0);
});

test('silence ends the beat, and what comes then is taken up at once', () => {
  const tracker = new BeatTracker();
  play(tracker, 90, 0, 12);
  for (let tick = 0; tick < 150; tick++) tracker.push(0, 0, 12 + tick / 50);
  expect(tracker.confidence).toBeLessThan(0.01);
  play(tracker, 135, 15, 26);
  expect(tempo(tracker)).toBeCloseTo(135, 0);
});

test('a figure bounces on each beat and swings over two', () => {
  const tracker = new BeatTracker();
  const clock = new GrooveClock();
  play(tracker, 120, 0, 10);
  const poses: { bounce: number; swing: number }[] = [];
  for (let tick = 500; tick < 1_000; tick++) {
    const time = tick / 50;
    tracker.push(time % 0.5 < 0.02 ? 1 : 0.02, 0.1, time);
    poses.push(clock.step(tracker, time, 0.02));
  }
  // On a click, on the next, and half-way between two.
  const at = (time: number) => poses[Math.round((time - 10) * 50)] ?? { bounce: 0, swing: 0 };
  expect([at(18).bounce, at(18.5).bounce]).toEqual([expect.closeTo(1, 1), expect.closeTo(1, 1)]);
  expect(at(18.25).bounce).toBeLessThan(0.1);
  expect(at(18).swing * at(18.5).swing).toBeCloseTo(-1, 1);
});
