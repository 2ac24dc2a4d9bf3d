import { expect, test } from 'vitest';

import { chosenDrawables, readRecolorRule, recolorPixels, type RecolorRule } from './recolour';

test('a rule means parts with all in them, but for what it leaves out', () => {
  const parts = {
    parts: { ids: ['hair', 'ribbon', 'bow'], parentIndices: [-1, 0, 1] },
    drawables: {
      ids: ['tail', 'silk', 'knot', 'eye'],
      parentPartIndices: [0, 1, 2, -1],
      textureIndices: [0, 0, 0, 0],
      vertexUvs: [],
      indices: [],
    },
  };
  const chosen = (rule: object) =>
    chosenDrawables(parts, { parts: [], skip: [], meshes: [], ...rule }, 0);
  expect(chosen({ parts: ['hair'] })).toEqual([0, 1, 2]);
  expect(chosen({ parts: ['hair'], skip: ['ribbon'], meshes: ['eye'] })).toEqual([0, 3]);
});

test.each<[string, object, readonly number[]]>([
  // The mean brightness becomes the colour itself; what was darker stays darker.
  ['colours', { color: '#0000ff' }, [0, 0, 170, 255, 0, 0, 255, 255]],
  ['erases', { erase: true }, [60, 60, 60, 0, 120, 120, 120, 0]],
  [
    'leaves grey',
    { color: '00f', erase: true, minSaturation: 0.3 },
    [60, 60, 60, 255, 120, 120, 120, 255],
  ],
])('a rule %s', (_, fields, expected) => {
  const rule: RecolorRule | null = readRecolorRule(fields);
  const pixels = new Uint8ClampedArray([60, 60, 60, 255, 120, 120, 120, 255]);
  const mask = new Uint8ClampedArray(8).fill(255);
  if (rule) recolorPixels(pixels, mask, rule);
  expect([...pixels]).toEqual(expected);
  expect(readRecolorRule({ color: 'red' })).toBeNull();
});
