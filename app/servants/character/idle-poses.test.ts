import { expect, test } from 'vitest';

import { mirrorLeft, readPoseFile, usualPoses } from './idle-poses';

test('a pose file keeps what can be read, and needs a pose to begin with', () => {
  const poses = {
    sit: { hips: [0, 1, 2], head: [0, 1], neck: [0, null, 1] },
    wave: {},
    broken: 'x',
  };
  expect(readPoseFile({ poses, rest: 'broken' })).toBeNull();
  const set = readPoseFile({ poses, rest: 'sit' });
  expect(set?.poses.get('sit')).toEqual({ hips: [0, 1, 2] });
  expect([set?.pool, set?.bones]).toEqual([['sit', 'sit', 'wave'], ['hips']]);
  expect(readPoseFile({ poses, rest: 'sit', pool: ['wave', 'jump'] })?.pool).toEqual(['wave']);
});

test('the usual poses have two sides', () => {
  expect(mirrorLeft({ leftHand: [1, 2, 3] }).rightHand).toEqual([1, -2, -3]);
  const aside = usualPoses.poses.get('aside');
  expect([aside?.leftLowerArm, aside?.rightLowerArm]).toEqual([
    [0, -1.35, 0],
    [0, 0.32, -0],
  ]);
});
