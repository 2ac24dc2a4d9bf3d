import { expect, test } from 'vitest';

import { dropSideAt } from './tab-drop';

test.each([
  [0.5, 0.5, 'here', 'here'],
  [0.9, 0.5, 'right', 'here'],
  [0.5, 0.9, 'down', 'down'],
  [0.9, 0.8, 'right', 'down'],
  [0.8, 0.9, 'down', 'down'],
  [0.9, 0.9, 'right', 'down'],
])('a drop at %d, %d goes %s, in the sidebar %s', (x, y, main, dock) => {
  expect(dropSideAt(x, y, false)).toBe(main);
  expect(dropSideAt(x, y, true)).toBe(dock);
});
