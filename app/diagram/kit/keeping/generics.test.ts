import { expect, it } from 'vitest';

import { expandGenerics } from './generics';

it.each([
  ['List~int~', 'List<int>'],
  ['List~List~int~~', 'List<List<int>>'],
  ['Map~K,V~ a, List~int~', 'Map<K,V> a, List<int>'],
  ['a~b', 'a~b'],
  ['~T~', '<T>'],
  ['~~T~', '~<T>'],
  ['a~b,c~d,e~f', 'a<b,c>d,e~f'],
  [',~a~', ',<a>'],
])('reads the generics of %j', (text, expanded) => {
  expect(expandGenerics(text)).toBe(expanded);
});
