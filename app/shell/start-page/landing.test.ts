import { expect, test } from 'vitest';

import { landingAddress } from './landing';

const languages = ['de-DE', 'ja-JP', 'en'];

test.each([
  ['/', '/ja'],
  ['/?from=mail', '/ja?from=mail'],
  ['/?state=1', undefined],
  ['/?a=1&code=2', undefined],
  ['/?statement=1', '/ja?statement=1'],
  ['/#access_token=1', undefined],
  ['/#top', '/ja'],
  ['/workspace', undefined],
])('a visitor of %s goes to %s', (address, landing) => {
  expect(landingAddress(new URL(address, 'https://vesk.test'), languages)).toBe(landing);
});

test('without a known language the landing page is English', () => {
  expect(landingAddress(new URL('https://vesk.test/'), ['de', 'fr'])).toBe('/en');
});
