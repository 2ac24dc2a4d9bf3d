import { expect, test } from 'vitest';

import { chordSubsets } from './chord-candidates';
import { majorSteps } from './pitch-sets';
import { chordAtDegree, simpleChord } from './scale-chords';

test('a scale of seven notes holds 56 chords on each degree', () => {
  expect(chordSubsets(majorSteps)).toHaveLength(392);
});

test('a stored chord that leaves the scale is only taken when it may', () => {
  const secondary = 'c491^2';
  expect(chordAtDegree('major', 0, 0, secondary, true).name).toBe('C');
  expect(chordAtDegree('major', 0, 0, secondary, true, true)).toMatchObject({
    name: 'D7',
    root: 2,
    type: secondary,
  });
  expect(chordAtDegree('major', 0, 7, 'maj7', false).name).toBe('C');
});

test.each([
  ['the dominant of a minor key is major', 'minor', 9, 4, '7', 'E7', [4, 8, 11, 2]],
  ['a diminished chord takes no colour', 'major', 0, 6, '7', 'B°', [11, 2, 5]],
  ['the fourth replaces the third', 'major', 0, 4, 'sus', 'Gsus4', [7, 0, 2]],
  ['an augmented fourth does not', 'lydian', 0, 0, 'sus', 'C', [0, 4, 7]],
  ['degrees beyond the scale begin anew', 'penta', 0, 8, null, 'Dm', [2, 5, 9]],
])('%s', (_, scale, root, degree, color, name, pitches) => {
  expect(simpleChord(scale, root, degree, color)).toMatchObject({ name, pitches });
});
