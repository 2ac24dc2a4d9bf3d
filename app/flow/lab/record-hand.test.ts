import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { HandMove } from '../sound/scratch-processor';
import { RecordHand } from './record-hand';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('turns the record as fast as the hand moves, the shorter way round, and holds it still when the hand rests', () => {
  const sent: HandMove[] = [];
  const hand = new RecordHand((move) => sent.push(move));
  // From just before the end of the circle to just behind its start: a tenth of a turn in 90 ms.
  const tenth = Math.PI / 5;
  hand.take(Math.PI - tenth / 2, 0);
  expect(hand.turnTo(-Math.PI + tenth / 2, 90)).toBeCloseTo(0.1);
  expect(hand.turnTo(Math.PI - tenth / 2, 180)).toBeCloseTo(-0.1);
  expect(sent.splice(0)).toEqual([
    { hold: true },
    { rate: expect.closeTo(0.4 + 0.6 * 2) },
    { rate: expect.closeTo(0.4 * 1.6 - 0.6 * 2) },
  ]);
  vi.advanceTimersByTime(50);
  hand.turnTo(Math.PI - tenth / 2, 300);
  hand.letGo();
  vi.advanceTimersByTime(50);
  expect(sent).toEqual([{ rate: 0 }, { rate: 0 }, { hold: false }]);
});
