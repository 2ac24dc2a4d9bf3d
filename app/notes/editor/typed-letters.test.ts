import { expect, test } from 'vitest';

import { findTyped } from './typed-letters';

test.each([
  ['높음', ['', 'ㄴ', '노', '높', '높으', '높음'], 0],
  ['등대섬/전투', ['등', '등ㄷ', '등댓', '등대서', '등대섬/'], 0],
  ['과일', ['고', '과'], 0],
  ['값이', ['갑', '값'], 0],
  ['등대섬/전투', ['저', '전투'], 4],
  ['Vesk 일지', ['vesk', 'VESK 이'], 0],
  ['완료', ['ㄴ', '완료됨', '오료'], -1],
])('in %s stand %j at %i', (name, typed, at) => {
  expect(typed.map((text) => findTyped(name, text))).toEqual(typed.map(() => at));
});
