import { expect, test } from 'vitest';

import { findTyped, treeStep } from './tree-keys';
import { buildTree, visibleRows } from './tree-model';

const files = [
  'Project/등대섬/빛.md',
  'Project/안개.md',
  '읽고 싶은 책.md',
  'Inbox.md',
  '안부.md'.normalize('NFD'),
];
const rows = visibleRows(buildTree(files, ['Area']), new Map(), new Set(['Project']));
const titles = rows.map((row) => row.title.normalize());
const at = (title: string) => titles.indexOf(title);

test('the rows that the keys below walk over', () => {
  expect(titles).toEqual(['Project', '등대섬', '안개', 'Area', '안부', '읽고 싶은 책', 'Inbox']);
});

test.each([
  ['ArrowDown', 'Project', '등대섬'],
  ['ArrowUp', '등대섬', 'Project'],
  ['ArrowUp', 'Project', null],
  ['ArrowDown', 'Inbox', null],
  ['Home', '안부', 'Project'],
  ['End', 'Project', 'Inbox'],
  ['ArrowRight', 'Project', '등대섬'],
  ['ArrowRight', '안부', null],
  ['ArrowLeft', '안개', 'Project'],
  ['ArrowLeft', '안부', null],
  ['Tab', '안부', null],
])('%s on %s leads to %s', (key, from, to) => {
  expect(treeStep(rows, at(from), key)).toEqual(to && { to: at(to) });
});

test('sideways keys open and shut folders', () => {
  expect(treeStep(rows, at('등대섬'), 'ArrowRight')).toEqual({ toggle: 'Project/등대섬' });
  expect(treeStep(rows, at('Project'), 'ArrowLeft')).toEqual({ toggle: 'Project' });
});

test.each([
  ['a letter', 'i', 'Project', 'Inbox'],
  ['a syllable', '안', 'Project', '안개'],
  ['the same again goes on', '안', '안개', '안부'],
  ['and around', '안', '안부', '안개'],
  ['more letters stay where they fit', '안부', '안부', '안부'],
  ['an initial', 'ㅇ', 'Project', '안개'],
  ['the key that writes it', 'd', 'Project', '안개'],
  ['initials of several syllables', 'ㅇㄱ', '안부', '읽고 싶은 책'],
])('typing %s', (_, typed, from, to) => {
  expect(findTyped(rows, at(from), typed)).toBe(at(to));
});

test('what no title begins with leads nowhere', () => {
  expect(findTyped(rows, 0, 'zz')).toBeNull();
});
