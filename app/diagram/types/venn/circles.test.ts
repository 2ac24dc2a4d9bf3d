import { expect, it } from 'vitest';

import { quickestRun } from '../../engine/test-time-growth';
import { layoutVennCircles } from './circles';
import { findLabelSpot } from './label-spot';
import { distanceForOverlap, lensArea, type Circle } from './lens';
import { regionOutline } from './outline';
import { parseVenn } from './parser';

const circlesOf = (...statements: readonly string[]) =>
  layoutVennCircles(parseVenn(`venn-beta\n${statements.join('\n')}\n`, undefined).subsets);
const distance = (one?: Circle, other?: Circle) =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) : NaN;

it('knows what two circles share', () => {
  expect(lensArea(1, 1, 1)).toBeCloseTo((2 * Math.PI) / 3 - Math.sqrt(3) / 2, 12);
  expect(lensArea(1, 2, 3)).toBe(0);
  expect(lensArea(1, 2, 0.5)).toBeCloseTo(Math.PI, 12);
  expect(lensArea(2, 3, distanceForOverlap(2, 3, 4))).toBeCloseTo(4, 9);
  expect([distanceForOverlap(2, 3, 0), distanceForOverlap(2, 3, 99)]).toEqual([5, 1]);
});

it('places two sets so that they share what their union tells', () => {
  const [a, b] = circlesOf('set A: 20', 'set B: 10', 'union B, A: 5');
  expect((b?.r ?? 0) / (a?.r ?? 1)).toBeCloseTo(Math.SQRT1_2);
  expect(lensArea(a?.r ?? 0, b?.r ?? 0, distance(a, b))).toBeCloseTo(5 / 20, 9);
  const [c, d] = circlesOf('set C: 100', 'set D: 1');
  expect((d?.r ?? 0) / (c?.r ?? 1)).toBeCloseTo(0.3);
  expect(distance(c, d)).toBeCloseTo(1.45 * (c?.r ?? 0));
});

it('brings three sets together until their middle has room', () => {
  const sets = ['set A', 'set B', 'set C'];
  const pairs = ['union A, B: 0.1', 'union B, C: 0.1', 'union A, C: 0.1'];
  const apart = circlesOf(...sets, ...pairs);
  const together = circlesOf(...sets, ...pairs, 'union A, B, C');
  const room = (circles: readonly Circle[]) =>
    findLabelSpot(circles, []).margin / (circles[0]?.r ?? 1);
  expect(room(apart)).toBeLessThan(0);
  expect(room(together)).toBeGreaterThan(0.12);
  expect(room(together)).toBeLessThan(0.2);
});

it('keeps four sets apart that share nothing, and draws linked ones together', () => {
  const [a, b, c, d] = circlesOf('set A', 'set B', 'set C', 'set D', 'union A, C: 3');
  const r = a?.r ?? 0;
  expect(lensArea(r, r, distance(a, c))).toBeCloseTo(0.3, 2);
  for (const other of [a, c, d]) expect(distance(b, other)).toBeGreaterThan(2.1 * r);
});

it('puts sets next to each other that have a union of their own', () => {
  const circles = circlesOf(
    ...['set A', 'set B', 'set C', 'set D', 'union A, B', 'union A, C', 'union C, D', 'union B, D'],
    'union A, B, C, D',
  );
  const roomOf = (...names: readonly string[]) =>
    findLabelSpot(
      circles.filter(({ id }) => names.includes(id)),
      circles.filter(({ id }) => !names.includes(id)),
    ).margin;
  const rooms = [roomOf('A', 'B'), roomOf('A', 'C'), roomOf('C', 'D'), roomOf('B', 'D')];
  expect(Math.min(...rooms)).toBeGreaterThan(0.05);
  expect(roomOf('A', 'D')).toBeLessThan(0);
});

it('leaves thousands of sets where they are, in little time', () => {
  const names = Array.from({ length: 4000 }, (_, index) => `s${index}`);
  const place = () => circlesOf(...names.map((name) => `set ${name}`), `union ${names.join()}`);
  expect(place()).toHaveLength(4000);
  expect(quickestRun(1000, place)).toBeLessThan(1000);
});

it('finds the place farthest from all borders', () => {
  const left = { id: 'a', x: -0.5, y: 0, r: 1 };
  const right = { id: 'b', x: 0.5, y: 0, r: 1 };
  expect(findLabelSpot([left, right], []).margin).toBeCloseTo(0.5);
  const crescent = findLabelSpot([left], [right]);
  expect([crescent.x, crescent.margin]).toEqual([expect.closeTo(-1, 4), expect.closeTo(0.5, 4)]);
});

it('outlines what circles share', () => {
  const circle = (x: number, r: number) => ({ id: '', x, y: 0, r });
  const lens = regionOutline([circle(0, 5), circle(6, 5)]);
  expect(lens).toBe('M3,-4A5,5 0 0 1 3,4A5,5 0 0 1 3,-4Z');
  expect(regionOutline([circle(0, 5), circle(1, 2)])).toBe('M-1,0A2,2 0 1 1 3,0A2,2 0 1 1 -1,0Z');
  expect(regionOutline([circle(0, 5), circle(20, 5)])).toBe('');
});
