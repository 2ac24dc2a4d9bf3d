import { describe, expect, it } from 'vitest';

import { parseFrontMatter, parseSimpleYaml, setFrontMatterKey } from './front-matter';

describe('parseFrontMatter', () => {
  it.each([
    ['plain', '---\na: 1\n---\n글', '---\na: 1\n---\n'],
    [
      'with a byte-order mark and CRLF',
      '\uFEFF---\r\na: 1\r\n--- \r\n글',
      '\uFEFF---\r\na: 1\r\n--- \r\n',
    ],
    ['empty', '---\n---\n글', '---\n---\n'],
    ['the shortest', '---\na: 1\n---\n\n---\n', '---\na: 1\n---\n'],
    ['up to the end of the file', '---\na: 1\n---', '---\na: 1\n---'],
    ['never closed', '---\na: 1\n글\n', ''],
    ['below a line', '\n---\na: 1\n---\n', ''],
    ['a divider', '--- 오후 ---\n글\n---\n', ''],
    ['blank lines', '---\r\n \r\n---\r\n글', '---\r\n \r\n---\r\n'],
    ['below a comment', '---\n\n# 말\n제목: 글\n---\n', '---\n\n# 말\n제목: 글\n---\n'],
    ['a paragraph between dividers', '---\n\n문단\n곳: 집\n\n---\n글', ''],
    ['a heading between dividers', '---\n# 제목\n---\n글', ''],
    ['a list between dividers', '---\n- 곳: 집\n---\n글', ''],
  ])('%s', (_case, text, front) => {
    const parsed = parseFrontMatter(text);
    expect(parsed.front).toBe(front);
    expect(parsed.front + parsed.body).toBe(text);
  });

  it('reads top-level properties only', () => {
    const { props } = parseFrontMatter(
      '---\n제목 : 오전 9:30\n# 말: x\n안:\n  속: y\n- 점: z\n---\n',
    );
    expect(props).toEqual([
      ['제목', '오전 9:30'],
      ['안', ''],
    ]);
  });

  it('knows notes of the old format', () => {
    const text = '---\nvesk:\n  representation: html\n상태: 진행\n---\n<p>글</p>';
    expect(parseFrontMatter(text)).toMatchObject({ legacy: true, readOnly: true, props: [] });
    expect(parseFrontMatter('---\nrepresentation: htmlx\n---\n').readOnly).toBe(false);
  });
});

it('parseSimpleYaml makes a list of every value', () => {
  const inner = [
    `태그: [ '하나', "둘", 셋, ]`,
    'aliases:',
    '  - "다른 이름"',
    '  -',
    '  - 또 다른',
    '- 밖',
    '  - 늦은',
    "인용: 'a' b",
    '빈:',
    '태그2: 하나\r',
  ].join('\n');
  expect([...parseSimpleYaml(inner)]).toEqual([
    ['태그', ['하나', '둘', '셋']],
    ['aliases', ['다른 이름', '또 다른']],
    ['인용', ["'a' b"]],
    ['빈', []],
    ['태그2', ['하나']],
  ]);
});

it.each([
  ['a new block', '글\n', '---\n상태: 보관\n---\n글\n'],
  ['a new block with CRLF', '글\r\n', '---\r\n상태: 보관\r\n---\r\n글\r\n'],
  ['a byte-order mark stays in front', '\uFEFF글', '\uFEFF---\n상태: 보관\n---\n글'],
  ['a new line', '---\na: 1\n---\n글', '---\n상태: 보관\na: 1\n---\n글'],
  ['an empty block', '---\r\n---\r\n', '---\r\n상태: 보관\r\n---\r\n'],
  ['text between dividers', '---\n\n글\n\n---\n', '---\n상태: 보관\n---\n---\n\n글\n\n---\n'],
  ['a changed line', '---\r\n상태:\r\nb: 2\r\n---\r\n', '---\r\n상태: 보관\r\nb: 2\r\n---\r\n'],
])('setFrontMatterKey: %s', (_case, text, expected) => {
  expect(setFrontMatterKey(text, '상태', '보관')).toBe(expected);
});
