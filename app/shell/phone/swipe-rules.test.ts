import { expect, test } from 'vitest';

import type { PhonePane } from '~/workspace/phone-panes';

import { drawnPane, paneAfter } from './swipe-rules';

const widths = { leftWidth: 300, rightWidth: 300 };

test.each<[from: PhonePane, dx: number, speed: number, after: PhonePane]>([
  ['main', 90, 0, 'left'],
  ['main', 70, 0.31, 'main'],
  ['main', 70, 0.32, 'left'],
  ['main', 33, 2, 'main'],
  ['main', -90, 0, 'right'],
  ['left', -90, 0, 'main'],
  ['left', 90, 1, 'left'],
  ['right', 90, 0, 'main'],
  ['right', -90, 1, 'right'],
])('from %s a finger goes %d px at %d px/ms: %s shows', (from, dx, speed, after) => {
  expect(paneAfter({ from, dx, speed, ...widths })).toBe(after);
});

test.each<[from: PhonePane, dx: number, pane: 'left' | 'right', shift: number]>([
  ['main', 100, 'left', -200],
  ['main', 400, 'left', 0],
  ['main', -100, 'right', 200],
  ['left', -100, 'left', -100],
  ['left', 50, 'left', 0],
  ['right', 100, 'right', 100],
])('from %s a finger at %d px draws the %s pane to %d px', (from, dx, pane, shift) => {
  expect(drawnPane({ from, dx, ...widths })).toEqual({ pane, shift });
});
