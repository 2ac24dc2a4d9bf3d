import { afterEach, expect, test } from 'vitest';

import { shellStore } from '~/workspace/shell-state';

import { paintFirstTheme } from './first-theme';

const root = document.documentElement;

afterEach(() => {
  localStorage.clear();
  delete root.dataset['theme'];
});

test.each([
  ['the one that the workspace begins with', null, shellStore.get().theme],
  ['the dark one of the last visit', 'dark', 'dark'],
  ['the light one of the last visit', 'light', 'light'],
  ['a known one', 'sepia', 'light'],
])('before anything else is there, the page wears %s', (_case, remembered, theme) => {
  if (remembered !== null) localStorage.setItem('vesk-theme', remembered);
  paintFirstTheme();
  expect(root.dataset['theme']).toBe(theme);
});
