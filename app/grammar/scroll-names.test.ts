import { expect, it } from 'vitest';

import { checkScrollName, isIndexable, scrollTitle } from './scroll-names';

it.each([
  ['Notes/오늘의 글.md', '오늘의 글'],
  ['a.b.MD', 'a.b'],
  ['생각--note_0f8fad5b-d9cb-469f-a165-70867728950E.md', '생각'],
  ['생각 --1698765432109_ab1.md', '생각'],
  ['생각--123.md', '생각--123'],
  ['--1698765432109.md', '--1698765432109'],
])('scrollTitle(%j) is %j', (path, title) => {
  expect(scrollTitle(path)).toBe(title);
});

it.each([
  ['글.MD', true],
  ['a/items/글.md', true],
  ['items/글.md', false],
  ['.vesk/data/글.md', false],
  ['a/.글.md', false],
  ['글.png', false],
])('isIndexable(%j) is %s', (path, indexable) => {
  expect(isIndexable(path)).toBe(indexable);
});

it.each([
  [' \t', '이름이 비었어요'],
  ['a/b', '\\ / : * ? " < > | 는 이름에 쓸 수 없어요'],
  ['.숨김', '점으로 시작하는 이름은 숨겨져요'],
  ['글.', '끝에 점이나 빈칸을 둘 수 없어요'],
  ['글 ', '끝에 점이나 빈칸을 둘 수 없어요'],
  ['1.5판 정리 (초안)', null],
])('checkScrollName(%j) says %j', (name, message) => {
  expect(checkScrollName(name)).toBe(message);
});
