import { expect, test } from 'vitest';

import { hour } from '~/base/durations';

import {
  bondAfterMessage,
  bondJitter,
  driftBond,
  longingFeeling,
  newBond,
  normalizeBond,
  type Bond,
} from './bond-steps';

const today = '2026-12-20';
const write = (bond: Bond, ...messages: readonly string[]) =>
  messages.reduce((before, message) => bondAfterMessage(before, today, message, 7, hour), bond);

test('the first thanks count', () => {
  expect(write(newBond, '고마워')).toMatchObject({ affection: 0.01, talk: 1, kind: 1, stage: 0 });
  expect(write(newBond, '고마워').warmth).toBeCloseTo(0.135);
});

test('only so many messages a day count, and a rude one is nothing else besides', () => {
  const talked = write(newBond, ...Array.from({ length: 6 }, () => '응'));
  expect(write(talked, '응')).toEqual(talked);
  const friend = normalizeBond({ ...newBond, warmth: 0.9, affection: 0.5, stage: 4, day: today });
  const hurt = write(friend, '고마운데 닥쳐');
  expect(hurt).toMatchObject({ affection: 0.2, rude: 1, talk: 0, stage: 2 });
  expect(hurt.warmth).toBeCloseTo(0.55);
  const often = write(hurt, '닥쳐', '닥쳐');
  expect(write(often, '닥쳐')).toEqual(often);
});

test.each([
  [0, 0.2, 1],
  [2, 0.375, 2],
  [2, 0.365, 1],
])('from stage %d, warmth %d leads to stage %d', (stage, warmth, next) => {
  const bond = normalizeBond({ ...newBond, warmth: warmth - 0.01, stage, day: today });
  expect(write(bond, '응').stage).toBe(next);
});

test('days without a word wear the affection down, and the warmth follows it', () => {
  const bond = normalizeBond({ ...newBond, warmth: 0.9, affection: 0.5, day: '2026-12-10' });
  const later = driftBond(bond, today, 7);
  expect(later.affection).toBeCloseTo(0.41);
  expect(later.warmth).toBeCloseTo(0.1 + 0.55 * 0.41 + 0.08 * bondJitter(7, today), 1);
  expect(driftBond(later, '2026-12-19', 7)).toBe(later);
});

test('who comes back after hours was missed', () => {
  const bond = normalizeBond({ ...newBond, warmth: 0.5, affection: 0.8, day: today, seen: hour });
  const { missed } = bondAfterMessage(bond, today, '나 왔어', 7, 9 * hour);
  expect(missed).toBeCloseTo(0.4);
  expect(longingFeeling(missed, 0, 0)?.weight).toBeCloseTo(0.36);
  expect(longingFeeling(0.09, 0, 0)).toBeNull();
});

test('records of older versions are read', () => {
  expect(normalizeBond({ stage: 2 }).warmth).toBeCloseTo(0.5);
  expect(normalizeBond({ warmth: 0.3, trust: 0.6, stage: 9, talk: -1 })).toMatchObject({
    affection: 0.6,
    stage: 4,
    talk: 0,
  });
});
