import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

import { createSoundEngine, type CuePlayback, type SoundEngine } from './sound-engine';
import { glideTo } from './sound-voice';

let engine: SoundEngine;

beforeEach(async () => {
  // The output only runs after a gesture.
  await userEvent.click(document.body);
  engine = createSoundEngine();
  expect(await engine.unlock()).toBe(true);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await engine.destroy();
});

const start = (...[cue, options]: Parameters<SoundEngine['play']>): CuePlayback => {
  const playback = engine.play(cue, options);
  if (!playback) throw new Error(`${cue} is not heard`);
  return playback;
};

/** These of the playbacks end soon, and no others. What is given here loops, so none ends by itself. */
async function expectEnds(playbacks: readonly CuePlayback[], expected: number[]): Promise<void> {
  const ended: number[] = [];
  playbacks.forEach(({ ended: end }, index) => void end.then(() => ended.push(index)));
  await expect.poll(() => ended).toEqual(expected);
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(ended).toEqual(expected);
}

it('begins a cue again that still sounds, lets a loop go on, and leaves overlapping ones alone', async () => {
  const overlapping = start('press', { loop: true, retrigger: 'overlap' });
  const first = start('press', { loop: true, retrigger: 'restart' });
  const second = start('press', { loop: true, retrigger: 'restart' });
  const loop = start('loading');
  expect(start('loading')).toBe(loop);
  await expectEnds([overlapping, first, second, loop], [1]);
});

it('answers a swarm of one cue with its first sound', () => {
  const clock = vi.spyOn(performance, 'now');
  const at = (time: number) => {
    clock.mockReturnValue(time);
    return start('hover');
  };
  const first = at(1000);
  expect(at(1059)).toBe(first);
  expect(at(1060)).not.toBe(first);
});

it('stops the oldest sound that is no loop when too many would be heard', async () => {
  await engine.destroy();
  engine = createSoundEngine({ maxVoices: 3 });
  const loop = start('loading');
  // Slowed down so far that it would be heard for seconds.
  const long = start('achievement', { playbackRate: 0.25 });
  const other = start('complete', { playbackRate: 0.25 });
  const newest = start('press', { loop: true });
  await expectEnds([loop, long, other, newest], [1]);
});

it('keeps a loop going when the pack changes, and is silent once it is switched off', async () => {
  const loop = start('loading');
  const gesture = start('achievement', { playbackRate: 0.25 });
  engine.setPack('glass');
  await expectEnds([loop, gesture], []);
  engine.setPack('brass');
  await expectEnds([loop, gesture], [0]);
  expect(() => engine.play('press')).toThrow('Unknown sound pack: brass');

  engine.setEnabled(false);
  expect(engine.play('press')).toBeNull();
  await expectEnds([gesture], [0]);
});

it('sleeps while nothing is heard, and wakes for the next cue', async () => {
  const sleep = vi.spyOn(AudioContext.prototype, 'suspend');
  await start('press').ended;
  await vi.waitFor(() => expect(sleep).toHaveBeenCalled());
  // What is played while the output stands still never ends.
  await start('press').ended;
});

it('changes the volume from where it stands, without a jump', async () => {
  const rate = 44100;
  const output = new OfflineAudioContext(1, rate * 0.4, rate);
  const gain = new GainNode(output);
  const tone = new ConstantSourceNode(output);
  tone.connect(gain).connect(output.destination);
  tone.start();
  for (const [time, volume] of [
    [0.1, 0.5],
    [0.3, 1],
  ] as const) {
    void output.suspend(time).then(() => {
      glideTo(gain, volume, 0.02);
      return output.resume();
    });
  }
  const samples = (await output.startRendering()).getChannelData(0);
  const levels = [0.09, 0.2, 0.302, 0.39].map((time) => samples[Math.round(time * rate)]);
  expect(levels).toEqual([1, 0.5, expect.closeTo(0.55, 1), 1]);
  const steps = samples.slice(1).map((sample, index) => Math.abs(sample - (samples[index] ?? 0)));
  expect(Math.max(...steps)).toBeLessThan(0.002);
});
