import { afterEach, expect, test, vi } from 'vitest';

import { noticeStore } from '~/ui/notices';

import { makeSoundGraph } from '../sound/sound-graph';
import { makeBand, type Band } from './band';
import { closeBand, newSong, togglePlay } from './playback';
import { testBand, testNode } from './test-band';

afterEach(() => void vi.useRealTimers());

test.each<[string, (band: Band) => unknown]>([
  ['stop', togglePlay],
  ['a new song', (band) => newSong(band, 'abc123')],
])('%s ends all that has not begun, also a bass that is no sample', async (_, end) => {
  const bass = testNode(2, { sing: 'bass', div: 16, len: 16, pat: 0xffff });
  const nodes = [testNode(1, { pat: 255 }), bass];
  const { band, clock, run } = testBand({ nodes, chord: true, bassInst: 'sub' });
  clock.lookahead = 2;
  await togglePlay(band);
  run(1, 0.5);
  const late = () => [...(band.sound?.voices ?? [])].filter(({ time }) => time > clock.now);
  expect(late().length).toBeGreaterThan(3);
  expect(late().some(({ source }) => source instanceof OscillatorNode)).toBe(true);
  end(band);
  expect(late()).toEqual([]);
});

/** A band that is heard as users hear it. */
const audibleBand = (context: AudioContext) =>
  makeBand({
    openSound: () => makeSoundGraph({ context, random: Math.random, isTouch: false }),
    isRunning: ({ state }) => state === 'running',
    lookahead: () => 0.12,
    random: Math.random,
    now: Date.now,
  });

test('a band that is closed while it begins leaves nothing behind', async () => {
  const context = new AudioContext();
  const band = audibleBand(context);
  const beginning = togglePlay(band);
  await closeBand(band);
  await beginning;
  expect(context.state).toBe('closed');
  expect(band).toMatchObject({ sound: null, stopClock: null, opening: null });
});

test('a band that nothing can play stops, and says so each time', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const context = new AudioContext();
  await context.suspend();
  vi.spyOn(context, 'resume').mockReturnValue(new Promise(() => undefined));
  const band = audibleBand(context);
  for (let time = 0; time < 2; time += 1) {
    void togglePlay(band);
    await vi.advanceTimersByTimeAsync(3900);
    expect(band.view.get().playing).toBe(true);
    expect(noticeStore.get()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(band.view.get().playing).toBe(false);
    expect(noticeStore.get()).toMatchObject([{ text: expect.stringContaining('스피커') }]);
    await vi.advanceTimersByTimeAsync(10_000);
  }
  await closeBand(band);
});
