import { expect, it } from 'vitest';

import { findPicture } from './pictures';

const files = [
  'Area/그림.png',
  'attachments/등대 1.png',
  '그림.png',
  '등대.svg',
  'site/a/점.svg',
  'site/b/점.svg',
];

it.each([
  ['그림.png', 'Area/글.md', 'Area/그림.png'],
  ['그림.png', '글.md', '그림.png'],
  ['../../등대.svg', 'Area/글.md', '등대.svg'],
  ['/그림.png', 'Area/글.md', '그림.png'],
  ['/Area/그림.png', '글.md', 'Area/그림.png'],
  ['/b/점.svg', '글.md', 'site/b/점.svg'],
  ['등대%201.png', 'Area/글.md', 'attachments/등대 1.png'],
  ['100%.png', '글.md', null],
  ['등대.svg'.normalize('NFD'), 'Area/글.md', '등대.svg'],
])('finds %j of %s', (source, scroll, expected) => {
  expect(findPicture(source, scroll, files)).toBe(expected);
});
