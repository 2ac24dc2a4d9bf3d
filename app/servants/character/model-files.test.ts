import { expect, test } from 'vitest';

import { lookForServant } from './model-files';

test('servants who share a model may look different', () => {
  const file = { hide: ['hat'], recolor: [1], servants: { 아리: { hide: ['ribbon', 3] }, b: {} } };
  const look = (id: string, name: string) => lookForServant(file, { id, name });
  expect(look('a', '아리')).toEqual({ hide: ['ribbon'], recolor: [1] });
  expect(look('b', '미나')).toEqual({ hide: ['hat'], recolor: [1] });
  expect(lookForServant(null, { id: 'a', name: '아리' })).toBeNull();
});
