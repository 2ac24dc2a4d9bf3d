import { expect, test } from 'vitest';

import { resize } from './board-places';
import { pointOfWire, wireRoute } from './wire-routes';

// A field of 1,000 by 1,000 px that begins at 34, 46.
const places = resize(1058, 1092, 2);

const song = (at: readonly (readonly [x: number, y: number])[], links = [{ a: 1, b: 2 }]) => ({
  nodes: at.map(([x, y], place) => ({ id: place + 1, x: x / 1000, y: y / 1000 })),
  links,
});

const pointsOf = (route: ReturnType<typeof wireRoute>) => route?.points.map(({ x, y }) => [x, y]);

test('leaves a node towards the other one, and leaves room for both', () => {
  const link = { a: 1, b: 2 };
  expect(
    pointsOf(
      wireRoute(
        places,
        song([
          [100, 500],
          [500, 200],
        ]),
        link,
      ),
    ),
  ).toEqual([
    [164, 546],
    [330, 546],
    [330, 246],
    [500, 246],
  ]);
  // 78 px apart they stand above each other, and at one height the wire goes down.
  const above = wireRoute(
    places,
    song([
      [500, 500],
      [578, 500],
    ]),
    link,
  );
  expect(above?.isFlat).toBe(false);
  expect(above?.points[0].y).toBe(546 + 30);
  expect(above?.points[3].y).toBe(546 - 34);
  expect(wireRoute(places, song([[500, 500]]), link)).toBeNull();
});

test('two wires between the same nodes run 16 px apart', () => {
  const both = [
    { a: 1, b: 2 },
    { a: 2, b: 1 },
  ];
  const [there, back] = both.map((link) =>
    wireRoute(
      places,
      song(
        [
          [100, 500],
          [500, 200],
        ],
        both,
      ),
      link,
    ),
  );
  expect(there?.points[0].y).toBe(546 - 8);
  expect(back?.points[3].y).toBe(546 + 8);
});

test('the sign stands on the wire', () => {
  const route = wireRoute(
    places,
    song([
      [120, 700],
      [700, 100],
    ]),
    { a: 1, b: 2 },
  );
  if (!route) throw new Error('There is no wire.');
  const { x, y } = pointOfWire(route, 0.5);
  expect(Math.hypot(x - route.mid.x, y - route.mid.y)).toBeLessThan(2);
});
