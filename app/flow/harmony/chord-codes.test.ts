import { expect, test } from 'vitest';

import { chordCode, chordCodeMask, chordCodeTurn, chordName, toTriad } from './chord-codes';
import { noteName, scaleIdOf, scaleSteps, scaleTitle } from './pitch-sets';

test('scales made by hand are named after their notes', () => {
  expect(scaleSteps('m090')).toEqual([0, 4, 7]);
  expect(scaleSteps('m001')).toBeUndefined();
  expect(scaleSteps('mxyz')).toBeUndefined();
  expect(scaleIdOf([0, 2, 4, 5, 7, 9, 11])).toBe('major');
  expect(scaleIdOf([2, 4])).toBe('m015');
  expect(scaleTitle('m089')).toBe('Custom 3');
  expect([noteName(60), noteName(21)]).toEqual(['C4', 'A0']);
});

test('codes keep a chord and the turn of its root', () => {
  expect(chordCode(0x91, 14)).toBe('c091^2');
  expect(chordCodeTurn('c091^b')).toBe(11);
  expect(chordCodeMask('maj7')).toBe(0b1000_1001_0001);
  expect(chordCodeMask('c91')).toBe(0);
});

test.each([
  ['C', 0, [0, 4, 7]],
  ['Am7', 9, [0, 3, 7, 10]],
  ['C/E', 4, [0, 3, 8]],
  ['[C C# D]', 0, [0, 1, 2]],
  ['[C C# D D#]', 0, [0, 1, 2, 3]],
])('%s is named', (name, root, intervals) => {
  expect(chordName(root, intervals)).toBe(name);
});

test('a triad keeps what says most about the chord', () => {
  expect(toTriad([0, 4, 7, 11])).toEqual([0, 4, 7]);
  expect(toTriad([0, 2, 5, 10])).toEqual([0, 2, 5]);
});
