import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { openStyle, styleById } from '../tables/music-styles';
import { chordCodeTurn } from './chord-codes';
import { colourAsJazz } from './jazz-colours';
import { majorSteps } from './pitch-sets';
import { holdSome, makeProgression, type ProgressionWishes } from './progressions';

const jazz = styleById('jazz');

function progressions(wishes: ProgressionWishes): ReturnType<typeof makeProgression>[] {
  return Array.from({ length: 60 }, (_, seed) =>
    makeProgression(majorSteps, wishes, mulberry32(seed)),
  );
}

test('a form fills the bars and ends with them', () => {
  const made = progressions({ target: 8, prog: { ...jazz?.prog, formP: 1 }, forms: true });
  const turnaround = made.find(({ form }) => form === 'I–vi–ii–V');
  expect(turnaround?.entries.map(({ degree }) => degree)).toEqual([0, 5, 1, 4, 0, 5, 1, 4]);
  expect(made.every(({ form, entries }) => form !== '' && entries.length === 8)).toBe(true);
});

test('a free progression has the length asked for and leads home, unless it need not', () => {
  const home = (wishes: ProgressionWishes) =>
    progressions(wishes).filter(({ entries }) => entries.at(-1)?.degree === 0).length;
  expect(progressions({ target: 4 }).every(({ entries }) => entries.length === 4)).toBe(true);
  expect(home({ target: 4 })).toBe(0);
  expect(home({ target: 4, prog: openStyle.prog })).toBeGreaterThan(0);
});

test('held chords never make a progression too long to be kept', () => {
  expect(holdSome([0, 1, 2, 3, 4, 5], 1, () => 0)).toEqual([0, 0, 1, 1, 2, 2, 3, 4]);
});

test('the same draws give the same progression', () => {
  expect(progressions({ target: 4 })).toEqual(progressions({ target: 4 }));
});

test('jazz colours lead on, repeat where the chord stays, and stand in for one another', () => {
  const colours = (options: object, seed = 1) =>
    colourAsJazz(majorSteps, [1, 4, 0, 0], options, mulberry32(seed));
  const [second, fifth, first, held] = colours({ dom: 0, ext: 0, six: 0 });
  expect([second, fifth, first]).toEqual(['c489', 'c491', 'c891']);
  expect(held).toBe(first);
  expect(colours({ tri: 1 }).map(chordCodeTurn)).toEqual([0, 6, 0, 0]);
  expect(colourAsJazz([0, 2, 4, 7, 9], [0, 0], {}, mulberry32(1))).toEqual(['c091', 'c091']);
});
