import { expect, it } from 'vitest';

import {
  clampToMaxWidth,
  labelWrapWidth,
  pickAutoDirection,
  pickDirection,
  pickNarrowLayout,
  shrinkToMaxWidth,
} from './responsive-fitting';

const build = (narrowWidth: number) => (narrow: boolean) => ({ width: narrow ? narrowWidth : 800 });

it.each([
  [{}, 450, 800, 800],
  [{ maxWidth: NaN }, 450, 800, 800],
  [{ maxWidth: 500 }, 450, 450, 450],
  [{ maxWidth: 500 }, 800, 800, 800],
  [{ maxWidth: 900 }, 450, 800, 800],
  [{ maxWidth: 700 }, 450, 800, 450],
  [{ maxWidth: 700, directionBreakpoint: 1000 }, 450, 450, 450],
  [{ maxWidth: 500, autoDirection: false }, 450, 800, 450],
])(
  'with %j and a form of %i turns to %i and narrows to %i',
  (options, narrow, turned, narrowed) => {
    expect(pickAutoDirection(options, build(narrow)).width).toBe(turned);
    expect(pickNarrowLayout(options, build(narrow)).width).toBe(narrowed);
  },
);

it.each([
  ['LR', { LR: 800, TB: 450 }, 500, 'TB'],
  ['TB', { LR: 450, TB: 800 }, 500, 'LR'],
  ['TB', { LR: 450, TB: 700 }, 500, 'TB'],
  ['BT', { LR: 750, BT: 800 }, 500, 'BT'],
  ['TB', { LR: 450, TB: 800 }, 700, 'TB'],
] as const)(
  'turns a graph that runs %s and is as wide as %j, in %i px to %s',
  (own, widths, maxWidth, direction) => {
    const widthOf = new Map<string, number>(Object.entries(widths));
    const drawing = pickDirection({ maxWidth }, own, (way) => ({
      way,
      width: widthOf.get(way) ?? 0,
      height: 300,
    }));
    expect(drawing.way).toBe(direction);
  },
);

it('gives widths for labels and drawings', () => {
  expect([{}, { maxWidth: 100 }, { maxWidth: 50 }].map(labelWrapWidth)).toEqual([4000, 84, 80]);
  expect(
    [{}, { maxWidth: 300 }, { maxWidth: 150 }].map((o) => clampToMaxWidth(o, 500, 200, 20)),
  ).toEqual([500, 280, 200]);
});

it('shrinks a drawing in a few passes', () => {
  const sizes: [number, boolean][] = [];
  const grow = (size: number, shrunk: boolean) => {
    sizes.push([size, shrunk]);
    return { width: size / 2 + 100 };
  };
  expect(shrinkToMaxWidth({ maxWidth: 150 }, 240, 20, grow).width).toBe(158.75);
  expect(sizes).toEqual([
    [240, false],
    [240, true],
    [170, true],
    [135, true],
    [117.5, true],
  ]);
  expect(shrinkToMaxWidth({ maxWidth: 150 }, 240, 140, grow).width).toBe(170);
});
