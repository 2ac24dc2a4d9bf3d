import { expect, it } from 'vitest';

import { readTheme, themeText } from './song-theme';

const notes = (...lengths: readonly unknown[]) => lengths.map((len) => ({ s: 0, len }));

it.each([
  ['one note', { rh: notes(4), iv: [0] }],
  ['17 notes', { rh: notes(...Array(17).fill(1)), iv: Array(17).fill(0) }],
  ['a note without a length', { rh: notes(4, 0), iv: [0, 1] }],
  ['half a sixteenth', { rh: notes(4, 0.5), iv: [0, 1] }],
  ['half a step', { rh: notes(4, 4), iv: [0, 0.5] }],
  ['steps without notes', { rh: notes(4, 4), iv: [0, 1, 2] }],
  ['texts', { rh: ['a', 'b'], iv: ['a', 'b'] }],
  ['nothing', null],
])('takes no theme of %s', (_, value) => expect(readTheme(value)).toBeNull());

it('shows a theme that it takes', () => {
  const theme = readTheme({ rh: notes(2, 4, 8, 1), iv: [0, 2, 2, -1], more: 1 });
  expect(theme).toEqual({ rh: notes(2, 4, 8, 1), iv: [0, 2, 2, -1] });
  expect(themeText(theme)).toBe('♪ ♩↗ 𝅗𝅥→ ♪↘');
});
