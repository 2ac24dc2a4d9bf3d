import { describe, expect, it } from 'vitest';

import { checkVaultPath, conflictCopyPath, freePath, isVaultPath, pathsBelow } from './vault-paths';

describe('checkVaultPath', () => {
  it.each(['메모.md', '.vesk/data/a.json', 'a b/c d.md', 'ㄱ'.repeat(1_024)])(
    'lets %j pass',
    (path) => {
      expect(() => checkVaultPath(path)).not.toThrow();
    },
  );

  it.each([
    ...['', '/a', 'a/', 'a//b', '.', '..', 'a/./b', '../a', 'a/..', 'a./b', 'a /b', 'a/b '],
    ...['a\\b', 'C:/a', 'a\nb', 'a\0', 'a'.repeat(1_025)],
  ])('refuses %j', (path) => {
    expect(() => checkVaultPath(path)).toThrow('보관함 안의 올바른 상대 경로가 필요합니다.');
  });
});

it.each([
  ['글.MD', true],
  ['a/b.jpeg', true],
  ['a/b.txt', false],
  ['attachments/소리.mp3', true],
  ['a/attachments/소리.mp3', false],
  ['.vesk/settings/a', true],
  ['.vesk/modes.json', true],
  ['.vesk/vault.json', false],
  ['.vesk/local/a.md', false],
  ['.vesk/history/a.md', false],
  ['a/.git/b.md', false],
  ['.trash/b.md', false],
  ['attachments/node_modules/b.png', false],
  ['git/b.md', true],
])('isVaultPath(%j) is %s', (path, belongs) => {
  expect(isVaultPath(path)).toBe(belongs);
});

it.each([
  ['A', ['A/a.md', 'A/나/b.md']],
  ['A/나', ['A/나/b.md']],
  ['가', ['가/a.md']],
  ['B', []],
])('finds what lies below %j between its neighbours', (folder, below) => {
  const sorted = [
    'A b/a.md',
    'A.md',
    'A/a.md',
    'A/나/b.md',
    'A0.md',
    'AB/a.md',
    '가/a.md',
    '가나/a.md',
  ];
  expect(pathsBelow(sorted, folder)).toEqual(below);
});

describe('freePath', () => {
  const taken = new Set(['a/글.md', 'a/글 2.md', 'README', '1.2/새 폴더']);

  it.each([
    ['a/글.md', 'a/글 3.md'],
    ['README', 'README 2'],
    ['1.2/새 폴더', '1.2/새 폴더 2'],
    ['b.md', 'b.md'],
  ])('finds for %j the path %j', async (path, free) => {
    expect(freePath(path, (candidate) => taken.has(candidate))).toBe(free);
    expect(await freePath(path, async (candidate) => taken.has(candidate))).toBe(free);
  });
});

it('names a conflict copy after the minute', () => {
  const now = new Date(2025, 2, 5, 14, 7);
  const first = 'Notes/Plan (충돌 2025-03-05 1407).md';
  expect(conflictCopyPath('Notes/Plan.md', () => false, now)).toBe(first);
  expect(conflictCopyPath('Notes/Plan.md', (path) => path === first, now)).toBe(
    'Notes/Plan (충돌 2025-03-05 1407 2).md',
  );
  expect(conflictCopyPath('a.b/README', () => false, now)).toBe(
    'a.b/README (충돌 2025-03-05 1407)',
  );
});
