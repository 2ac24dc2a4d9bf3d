import { expect, it } from 'vitest';

import { noteHeadings } from './headings';
import { dividerLabel, questBlockEnd, readableLines } from './lines';

it('reads neither front matter nor fenced code', () => {
  const text = '\uFEFF---\r\na\r\n---\r\n하나\r\n  ```js\r\n코드\r\n~~~\r\n둘';
  expect(readableLines(text).readable).toEqual([
    { line: 3, text: '하나' },
    { line: 7, text: '둘' },
  ]);
});

it.each([
  [0, 5],
  [1, 2],
  [2, 5],
  [6, 7],
])('the block of line %i ends before line %i', (line, end) => {
  const lines = ['- a', '\t- b', '    - c', '', '     d', '', '- e', ' ', ''];
  expect(questBlockEnd(lines, line)).toBe(end);
});

it.each([
  ['--- 오후 ---', '오후'],
  ['-----오후 - 저녁 -- \t', '오후 - 저녁'],
  ['--- a', 'a'],
  ['---', null],
  ['--- -', null],
  ['-- a --', null],
  [' --- a', null],
])('dividerLabel(%j) is %j', (line, label) => {
  expect(dividerLabel(line)).toBe(label);
});

it('finds headings outside code', () => {
  const body = '# 하나 ##\r\n####### 일곱\n#태그\n```\n# 코드\n```\n### C#\n## \n';
  expect(noteHeadings(body)).toEqual([
    { level: 1, text: '하나', line: 0 },
    { level: 3, text: 'C#', line: 6 },
    { level: 2, text: '', line: 7 },
  ]);
});
