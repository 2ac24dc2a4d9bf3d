import { expect, it } from 'vitest';

import { linkedScroll, resolveWikiLink, wikiTargets } from './links';

it('finds link targets without headings and aliases', () => {
  const body =
    '[[하나]] ![[그림.png]] [[ 둘#절|보기]] [[셋|x]]\n[[#절]] [[]] [[넷\n다섯]] [[[여섯]]';
  expect(wikiTargets(body)).toEqual(['하나', '그림.png', '둘', '셋', '[여섯']);
});

const files = [
  'a/b/글.md',
  'ab/글.md',
  'b/글.MD',
  '노트 1.md',
  '그림.png',
  '학교.md'.normalize('NFD'),
];

it.each([
  ['글', 'b/글.MD'],
  ['글.md', 'b/글.MD'],
  ['a/b/글', 'a/b/글.md'],
  ['b/글', 'b/글.MD'],
  ['학교', '학교.md'.normalize('NFD')],
  ['그림.png', null],
  ['', null],
])('resolves %j to %j', (target, path) => {
  expect(resolveWikiLink(target, files)).toBe(path);
});

it('takes a link with folders only to the scroll in those folders', () => {
  expect(resolveWikiLink('a/글', ['x/b/글.md', 'da/글.md'])).toBeNull();
  expect(resolveWikiLink('a/글', ['da/글.md', 'x/a/글.md'])).toBe('x/a/글.md');
});

it.each([
  ['노트%201.md#절', { path: '노트 1.md', exists: true }],
  ['../b/글.md', { path: 'b/글.MD', exists: true }],
  ['<노트 1>', { path: '노트 1.md', exists: true }],
  ['새 글', { path: '새 글.md', exists: false }],
  ['폴더/새%20글.md#a', { path: '폴더/새 글.md', exists: false }],
  ['왜? 100%', { path: '왜- 100%.md', exists: false }],
  ['#절', null],
  ['', null],
  ['없는 그림.PNG', null],
  ['문서.pdf', null],
  ['../밖', null],
  ['.숨김', null],
  ['끝/', null],
])('%j leads to %j', (target, scroll) => {
  expect(linkedScroll(target, files)).toEqual(scroll);
});
