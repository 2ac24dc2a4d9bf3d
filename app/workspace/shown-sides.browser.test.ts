import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';

import { shellStore } from './shell-state';
import { shownSides, toggleLeftSide, toggleRightSide } from './shown-sides';

const before = shellStore.get();
afterEach(async () => {
  shellStore.set(before);
  await page.viewport(414, 896);
});

const shown = () => {
  const { left, right } = shownSides(shellStore.get());
  return [left && 'left', right && 'right'].filter(Boolean);
};

test('a tight window shows the sidebar that was opened last, a wide one both', async () => {
  await page.viewport(812, 450);
  expect(shown()).toEqual(['left', 'right']);
  await page.viewport(720, 450);
  expect(shown()).toEqual(['left']);
  toggleRightSide();
  expect(shown()).toEqual(['right']);
  await page.viewport(812, 450);
  expect(shown()).toEqual(['left', 'right']);

  await page.viewport(720, 450);
  toggleRightSide();
  expect(shown()).toEqual([]);
  toggleRightSide();
  toggleLeftSide();
  expect(shown()).toEqual(['left']);
  toggleLeftSide();
  expect(shown()).toEqual([]);
});
