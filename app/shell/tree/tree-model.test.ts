import { expect, test } from 'vitest';

import { buildTree, dropZones, visibleRows, type TreeItem } from './tree-model';

const roots = ['Project', 'Area', 'Resource', 'Archive'];

/** The tree as indented lines. */
function drawn(
  files: readonly string[],
  {
    open = [],
    order = {},
    empty = [],
  }: {
    open?: readonly string[];
    order?: Record<string, string[]>;
    empty?: readonly string[];
  } = {},
): string[] {
  return visibleRows(buildTree(files, empty), new Map(Object.entries(order)), new Set(open)).map(
    ({ depth, title, count }) =>
      '  '.repeat(depth) + title + (count === undefined ? '' : ` ${count}`),
  );
}

test('the own folders stand first, then folders by name, then scrolls by title and number', () => {
  const files = ['10.md', '2.md', '강.md', 'Inbox/a.md', '가지/b.md', 'Project/등대섬/전투/c.md'];
  expect(drawn(files, { empty: roots, open: ['Project', 'Project/등대섬'] })).toEqual([
    'Project 1',
    '  등대섬 1',
    '    전투 1',
    'Area 0',
    'Resource 0',
    'Archive 0',
    '가지 1',
    'Inbox 1',
    '2',
    '10',
    '강',
  ]);
});

test('pictures, data files and hidden folders are no part of the tree', () => {
  const files = ['그림.png', '.vesk/data/x.json', '.숨김/a.md', 'items/b.md', 'attachments/c.pdf'];
  expect(drawn(files, { empty: roots })).toEqual([
    'Project 0',
    'Area 0',
    'Resource 0',
    'Archive 0',
  ]);
});

test('the user’s order comes first, what it does not name keeps its place behind', () => {
  const files = ['b/1.md', 'a/1.md', 'c/1.md', '가.md', '나.md', '다.md'];
  expect(drawn(files, { order: { '': ['c/', '다.md'] } })).toEqual([
    'c 1',
    'a 1',
    'b 1',
    '다',
    '가',
    '나',
  ]);
});

test('fifty thousand scrolls are laid out without a lag', () => {
  const files = Array.from(
    { length: 50_000 },
    (_, index) => `Archive/${index % 50}/글 ${index}.md`,
  );
  const rows = visibleRows(buildTree(files, []), new Map(), new Set(['Archive', 'Archive/7']));
  expect(rows).toHaveLength(1 + 50 + 1_000);
});

const folder = (path: string): TreeItem => ({ path, kind: 'folder' });
const file = (path: string): TreeItem => ({ path, kind: 'file' });
const all = ['before', 'after', 'into'];

test.each<[string, TreeItem, TreeItem, readonly string[]]>([
  ['a folder on the background', folder('A'), { path: '', kind: 'root' }, ['into']],
  ['a folder on itself', folder('A'), folder('A'), []],
  ['a folder on one inside it', folder('A'), folder('A/B'), []],
  ['a folder on one whose name begins the same', folder('A'), folder('AB'), all],
  ['a folder on a scroll', folder('A'), file('x.md'), []],
  ['a scroll on the background', file('A/x.md'), { path: '', kind: 'root' }, ['into']],
  ['a scroll on a folder', file('x.md'), folder('A'), ['into']],
  ['a scroll on another one', file('x.md'), file('A/y.md'), ['before', 'after']],
  ['a scroll on itself', file('x.md'), file('x.md'), []],
])('%s', (_, dragged, target, zones) => {
  expect(dropZones(dragged, target)).toEqual(zones);
});
