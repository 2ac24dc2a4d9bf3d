import { expect, test } from 'vitest';

import type { Samples } from '../instruments/signal-kit';
import { emptySong, type NodeRecord, type SongState } from '../song/song-records';
import { playOffline } from './offline-song';
import { hearingRate } from './sound-measures';
import { powerSpectrum } from './spectrum';

/** One piano node that plays once, in C major without chords. */
function onePiano(node: Partial<NodeRecord>) {
  const pattern = { len: 16, pat: 1 };
  const piano: NodeRecord = {
    id: 1,
    x: 0.5,
    y: 0.5,
    inst: 'piano',
    buf: 0,
    duty: 0.25,
    div: 4,
    ...pattern,
    fx: 'none',
    vol: 0.6,
    rev: false,
    mute: false,
    free: pattern,
    mot: null,
    useMot: false,
    arp: false,
    layer: 0,
    ...node,
  };
  const still = { scale: 'major', chord: false, layers: false, sway: 0, autoNodes: false };
  const M = { ...emptySong.M, tape: 0, hiss: 0 };
  const change = (): SongState => ({ ...emptySong, ...still, M, nodes: [piano] });
  return playOffline({ seed: 'a', style: 'dream', mood: 'Tape', seconds: 1, change });
}

const size = 32_768;

/** The lowest of the strong partials. */
function pitchOf(samples: Samples): number {
  const powers = powerSpectrum(size)(samples, hearingRate / 8);
  const strong = Math.max(...powers) / 30;
  const top = powers.findIndex((power, bin) => power > strong && power > (powers[bin + 1] ?? 0));
  const [before = 0, here = 0, after = 0] = [...powers.subarray(top - 1, top + 2)].map(Math.log);
  const offset = (before - after) / (2 * (before - 2 * here + after));
  return ((top + offset) * hearingRate) / size;
}

const loudness = (samples: Samples) => samples.reduce((sum, value) => sum + value * value, 0);

test.each([
  ['in the middle', 0.5, 261.63],
  ['a third of the board higher', 0.5 - 12 / 36, 523.25],
])('a piano node %s sounds at its pitch', async (_, y, hz) => {
  const { sound } = await onePiano({ y });
  expect(Math.abs(1200 * Math.log2(pitchOf(sound.left) / hz))).toBeLessThan(15);
});

test('a node at the left edge sounds from the left', async () => {
  const { sound, notes } = await onePiano({ x: 0 });
  expect(notes).toMatchObject([{ inst: 'piano', midi: 60 }]);
  expect(loudness(sound.left)).toBeGreaterThan(10 * loudness(sound.right));
});
