import { describe, expect, it } from 'vitest';

import { lineHunks, mergeLines, mergeText } from './line-merge';

const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => `${from + index}\n`).join('');

describe('mergeText', () => {
  it.each([
    [
      'edits with a line between',
      'a\nb\nc\nd\ne\n',
      'a\nB\nc\nd\ne\n',
      'a\nb\nc\nD\ne\n',
      'a\nB\nc\nD\ne\n',
    ],
    ['edits of neighbouring lines', 'a\nb\nc\n', 'a\nB\nc\n', 'a\nb\nC\n', 'a\nB\nC\n'],
    ['the same edit', 'a\nb\nc\n', 'a\nB\nc\n', 'a\nB\nc\n', 'a\nB\nc\n'],
    ['two edits of one line', 'a\nb\nc\n', 'a\nx\nc\n', 'a\ny\nc\n', 'a\ny\nx\nc\n'],
    ['deleted here, changed there', 'a\nb\nc\n', 'a\nc\n', 'a\ny\nc\n', 'a\ny\nc\n'],
    ['changed here, deleted there', 'a\nb\nc\n', 'a\nx\nc\n', 'a\nc\n', 'a\nx\nc\n'],
    ['both append, partly the same', 'a\n', 'a\nb\nc\n', 'a\nb\nd\n', 'a\nb\nd\nb\nc\n'],
    [
      'a line typed between ticked quests',
      '- [ ] a\n- [ ] b\n',
      '- [ ] a\n- [ ] 새\n- [ ] b\n',
      '- [x] a\n- [x] b\n',
      '- [x] a\n- [x] b\n- [ ] 새\n',
    ],
    [
      'a run of mine that stands whole among theirs',
      '안녕\n',
      '안녕\n하나\n둘\n',
      '안녕\n위\n하나\n둘\n아래\n',
      '안녕\n위\n하나\n둘\n아래\n',
    ],
    [
      'lines of mine that theirs holds one by one',
      '장보기\n',
      '장보기\n```\nb\n```\n우유\n',
      '장보기\n```\na\n```\n우유\n',
      '장보기\n```\na\n```\n우유\n```\nb\n```\n우유\n',
    ],
    ['a blank cut there, written on here', 'a \nb\n', 'a c\nb\n', 'a\nb\n', 'a c\nb\n'],
    ['a blank cut there, kept here', 'a \nb\n', 'a \nB\n', 'a\nb\n', 'a\nB\n'],
    [
      'blank lines around a paragraph',
      'a\n\nb\n',
      'a\n\nx\n\nb\n',
      'a\n\nb\n\ny\n',
      'a\n\nx\n\nb\n\ny\n',
    ],
    ['no line end at the end', 'a\nb', 'a\nx', 'a\ny', 'a\ny\nx'],
    ['a line end gone here, a line more there', 'a\nb\n', 'a\nB', 'a\nb\nc\n', 'a\nB\nc'],
    ['typing in the last line, a line more there', 'a', 'ab', 'a\nc', 'ab\nc'],
    ['from nothing', '', 'x', 'y', 'y\nx'],
    ['to nothing', 'a\nb\n', '', 'a\nb\nc\n', 'c\n'],
  ])('%s', (_case, base, mine, theirs, merged) => {
    expect(mergeText(base, mine, theirs)).toBe(merged);
  });

  it('merges a long scroll whose edits lie far apart', () => {
    const long = numbered(1, 200_000);
    const mine = `위\n${long}`;
    const theirs = long.replace('\n77\n', '\n칠칠\n');
    expect(mergeText(long, mine, theirs)).toBe(`위\n${theirs}`);
    expect(mergeLines(long, mine, theirs)).toBeNull();
  });

  it('gives up when too much differs', () => {
    expect(mergeText(numbered(1, 2_000), numbered(3_000, 4_999), '')).toBeNull();
    expect(mergeText(numbered(1, 1_999), numbered(3_000, 4_998), '')).not.toBeNull();
  });
});

it('keeps every line that either side wrote, each on a line of its own', () => {
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const edited = (lines: readonly string[], name: string) => {
    const result = [...lines];
    for (let count = random(4); count >= 0; count--) {
      const typed = Array.from({ length: random(3) }, () => `${name}${random(1_000)}`);
      result.splice(random(result.length + 1), random(3), ...typed);
    }
    return result;
  };
  const join = (lines: readonly string[]) => lines.join('\n') + (random(2) === 0 ? '\n' : '');
  for (let round = 0; round < 2_000; round++) {
    const base = Array.from({ length: random(9) }, () => `줄${random(4)}`);
    const mine = edited(base, '나');
    const theirs = edited(base, '너');
    const merged = mergeText(join(base), join(mine), join(theirs))?.split('\n') ?? [];
    const typed = [...mine, ...theirs].filter((line) => !line.startsWith('줄'));
    expect(merged).toEqual(expect.arrayContaining(typed));
    expect([...base, ...mine, ...theirs, '']).toEqual(expect.arrayContaining(merged));
  }
});

it('describes a change by the lines it replaces', () => {
  expect(lineHunks(['a', 'b', 'c', 'd'], ['a', 'x', 'y', 'c', 'd', 'e'])).toEqual([
    { start: 1, end: 2, lines: ['x', 'y'] },
    { start: 4, end: 4, lines: ['e'] },
  ]);
});
