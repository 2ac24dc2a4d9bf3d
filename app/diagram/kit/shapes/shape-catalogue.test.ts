import { expect, it } from 'vitest';

import {
  drawShape,
  shapeCatalogue,
  shapeHasBody,
  shapeHasLabel,
  shapeInset,
  shapeSize,
  shapeSpan,
} from './shape-catalogue';
import { boxSide, endOnShape } from './shape-ends';
import { canonicalShape, isShapeName } from '../keeping/shape-names';

it.each([
  ['rect', 10, 21, { w: 48, h: 45, dy: 0 }],
  ['rect', 100, 21, { w: 136, h: 45, dy: 0 }],
  ['circle', 30, 40, { w: 66, h: 66, dy: 0 }],
  ['circle', 1, 1, { w: 44, h: 44, dy: 0 }],
  ['tri', 0, 21, { w: 80, h: 31 / 0.9, dy: 31 / 1.8 - 20.5 }],
  ['cyl', 60, 21, { w: 96, h: 45 + 96 / 7, dy: 96 / 28 }],
  ['stadium', 100, 21, { w: 150.5, h: 45, dy: 0 }],
  ['h-cyl', 100, 21, { w: 158.5, h: 45, dy: 0 }],
  ['fork', 100, 21, { w: 72, h: 8, dy: 0 }],
  ['nothing', 10, 21, { w: 48, h: 45, dy: 0 }],
])('sizes %s around a label of %i × %i', (key, labelW, labelH, size) => {
  expect(shapeSize(key, labelW, labelH)).toEqual(size);
});

it('draws every shape with finite numbers', () => {
  expect(shapeCatalogue.size).toBe(55);
  for (const key of shapeCatalogue.keys()) {
    const { w, h } = shapeSize(key, 60, 21);
    const svg = drawShape(key, w, h, ' fill="F"', ' stroke="L"');
    expect(svg, key).toMatch(/^(<[a-z]+ [^<>]+>)+(<\/g>)?/);
    expect(svg, key).not.toMatch(/NaN|undefined|Infinity/);
  }
  expect(drawShape('nothing', 40, 20, ' fill="F"', '')).toBe(
    '<rect x="-20" y="-10" width="40" height="20" fill="F" style="rx:var(--_r)"/>',
  );
});

it('knows the sides that edges meet', () => {
  expect([shapeSpan('odd', 100, 40, true), shapeSpan('odd', 100, 40, false)]).toEqual([0, 76]);
  expect([shapeSpan('rect', 100, 10, true), shapeSpan('nothing', 100, 40, true)]).toEqual([0, 0]);
  expect(shapeInset('diam', 100, 50, 'right', 10)).toBe(20);
  expect(shapeInset('circle', 40, 40, 'top', 20)).toBe(20);
  expect([shapeHasLabel('fork'), shapeHasLabel('nothing')]).toEqual([false, true]);
  expect([shapeHasBody('text'), shapeHasBody('nothing')]).toEqual([false, true]);

  const box = { x: 100, y: 100, w: 60, h: 40, isGroup: false };
  expect([79.6, 80.6, 120, 100].map((y) => boxSide({ x: 130.6, y }, box))).toEqual([
    'top',
    undefined,
    'bottom',
    undefined,
  ]);
  const [above, left] = [
    { x: 90, y: 80, axis: 0 },
    { x: 70, y: 100, axis: 1 },
  ];
  const diamond = { shape: 'diam', w: 60, h: 30 };
  expect(endOnShape(above, diamond, box)).toEqual({ ...above, y: 90 });
  expect(endOnShape(left, { shape: 'odd', w: 50, h: 40 }, box)).toEqual({ ...left, x: 85 });
  expect(endOnShape(above, diamond, { ...box, isGroup: true })).toEqual(above);
});

it.each([
  ['diamond', 'diam', true],
  ['stateStart', 'sm-circ', true],
  ['lean_right', 'lean-r', true],
  ['square', 'rect', false],
  ['ellipse', 'ellipse', false],
  ['note', 'note', true],
  ['constructor', 'rect', false],
  [undefined, 'rect', false],
])('takes the word %s for %s', (word, key, isName) => {
  expect(canonicalShape(word)).toBe(key);
  expect(isShapeName(word ?? '')).toBe(isName);
});
