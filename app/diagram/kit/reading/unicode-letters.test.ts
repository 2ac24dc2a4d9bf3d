import { expect, it } from 'vitest';

import { isUnicodeLetter } from './unicode-letters';

it('knows letters outside ASCII', () => {
  const letters = Array.from('éªŸ가中ﾡￜ', (char) => char.charCodeAt(0));
  const others = [...Array.from('×a٠', (char) => char.charCodeAt(0)), 0x300, 0x37f, 0xffdd, NaN];
  expect(letters.every(isUnicodeLetter)).toBe(true);
  expect(others.some(isUnicodeLetter)).toBe(false);
});
