import { describe, expect, it } from 'vitest';

import { mergeJson, mergeMarkdown } from './merge-files';

describe('mergeMarkdown', () => {
  it('joins different properties and different lines', () => {
    const text = '---\n상태: 진행\n기한:\ntags:\n  - 하나\n---\n글\n\n끝\n';
    const mine = text.replace('상태: 진행', '상태: 보관').replace('- 하나', '- 하나\n  - 둘');
    const theirs = text.replace('기한:', '기한: 3월').replace('글', '새 글');
    expect(mergeMarkdown(text, mine, theirs)).toBe(
      '---\n상태: 보관\n기한: 3월\ntags:\n  - 하나\n  - 둘\n---\n새 글\n\n끝\n',
    );
  });

  it.each([
    [
      'one value of what Vesk writes itself',
      '---\n상태: 할 일\nrevised: 1\n---\n',
      '---\n상태: 진행\nrevised: 2\n---\n',
      '---\n상태: 보관\nrevised: 3\n---\n',
      '---\n상태: 진행\nrevised: 2\n---\n',
    ],
    [
      'what each side put into a list or took out',
      '---\ntags: [a, b]\n---\n',
      '---\ntags: [a, b, "c d"]\n---\n',
      '---\ntags: [b, e]\n---\n',
      '---\ntags: [b, "c d", e]\n---\n',
    ],
    [
      'lists that are written in two ways',
      '---\r\ntags:\r\n  - a\r\n  - b\r\n---\r\n',
      '---\r\ntags:\r\n  - a\r\n  - c\r\n---\r\n',
      '---\ntags: [a, b, d]\n---\n',
      '---\r\ntags:\r\n  - a\r\n  - c\r\n  - d\r\n---\r\n',
    ],
    [
      'front matter new on both sides',
      '글',
      '---\na: 1\n---\n글',
      '---\nb: 2\n---\n글',
      '---\na: 1\nb: 2\n---\n글',
    ],
    [
      'front matter new on their side',
      '글\n',
      '글\n끝\n',
      '---\r\nb: 2\r\n---\r\n글\n',
      '---\r\nb: 2\r\n---\r\n글\n끝\n',
    ],
    [
      'front matter gone on one side',
      '---\na: 1\n---\n글\n',
      '글\n',
      '---\na: 1\n---\n글\n끝\n',
      '글\n끝\n',
    ],
    [
      'the end of front matter that ended the file',
      '---\na: 1\n---',
      '---\na: 2\n---',
      '---\na: 1\n---\n글',
      '---\na: 2\n---\n글',
    ],
    [
      'both files where one property has two values',
      '---\n기한: 3월\n---\n글\n',
      '---\n기한: 3월 첫 주\n---\n글\n',
      '---\n기한: 3월 말\n---\n글\n',
      null,
    ],
  ])('keeps %s', (_case, ancestor, local, remote, merged) => {
    expect(mergeMarkdown(ancestor, local, remote)).toBe(merged);
  });
});

describe('mergeJson', () => {
  const merged = (ancestor: unknown, local: unknown, remote: unknown): unknown => {
    const [before, mine, theirs] = [ancestor, local, remote].map((value) => JSON.stringify(value));
    return JSON.parse(mergeJson(before ?? '', mine ?? '', theirs ?? '') ?? 'null');
  };

  it.each([
    ['members', { a: 1, b: 2 }, { a: 1, b: 3 }, { a: 5, b: 2 }, { a: 5, b: 3 }],
    ['a clash', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
    [
      'a change against a deletion',
      { a: { x: 1 }, b: 1 },
      { b: 2 },
      { a: { x: 2 }, b: 1 },
      { a: { x: 2 }, b: 2 },
    ],
    ['a deletion', { a: 1, b: 1 }, { b: 1 }, { a: 1, b: 2 }, { b: 2 }],
    ['times', { updatedAt: 100 }, { updatedAt: 200 }, { updatedAt: 300 }, { updatedAt: 300 }],
    [
      'records',
      [{ id: 1 }, { id: 2 }],
      [{ id: 1 }, { id: 2 }, { id: 3 }],
      [{ id: 1 }],
      [{ id: 1 }, { id: 3 }],
    ],
    [
      'changed records',
      [{ id: 'a', n: 1, m: 1 }],
      [{ id: 'a', n: 2, m: 1 }],
      [{ id: 'a', n: 1, m: 2 }],
      [{ id: 'a', n: 2, m: 2 }],
    ],
    ['plain lists', [1], [1, 2], [1, 3], [1, 2]],
    [
      'lists with an id twice',
      [],
      [{ id: 1 }, { id: 1, n: 1 }],
      [{ id: 1 }],
      [{ id: 1 }, { id: 1, n: 1 }],
    ],
  ])('joins %s', (_case, ancestor, local, remote, expected) => {
    expect(merged(ancestor, local, remote)).toEqual(expected);
  });

  it('takes a member of any name as data', () => {
    const text = mergeJson('{}', '{"__proto__": {"a": 1}}', '{"__proto__": {"b": 1}}');
    expect(text).toBe('{\n  "__proto__": {\n    "a": 1,\n    "b": 1\n  }\n}\n');
  });

  it('gives up on what is no JSON, but not on a file that only one side changed', () => {
    expect(mergeJson('{}', '{"a": 1}', '{"b"')).toBeNull();
    expect(mergeJson('{"b"', '{"a": 1}', '{"b"')).toBe('{"a": 1}');
  });
});
