import { expect, test } from 'vitest';

import { makeSoundGraph } from '../sound/sound-graph';
import { makeBand, type Band } from './band';
import { closeBand, newSong, togglePlay } from './playback';
import { testBand, testNode } from './test-band';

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

test('a band that is closed while it begins leaves nothing behind', async () => {
  const context = new AudioContext();
  const band = makeBand({
    openSound: () => makeSoundGraph({ context, random: Math.random, isTouch: false }),
    isRunning: ({ state }) => state === 'running',
    lookahead: () => 0.12,
    random: Math.random,
    now: Date.now,
  });
  const beginning = togglePlay(band);
  await closeBand(band);
  await beginning;
  expect(context.state).toBe('closed');
  expect(band).toMatchObject({ sound: null, stopClock: null, opening: null });
});
