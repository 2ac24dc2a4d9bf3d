import { expect, it } from 'vitest';

import { findHeading, noteHeadings } from './headings';
import { dividerLabel, questBlockEnd, readableLines } from './lines';

it('reads neither front matter nor fenced code', () => {
  const text = '\uFEFF---\r\na:\r\n---\r\n하나\r\n  ```js\r\n코드\r\n~~~\r\n둘';
  expect(readableLines(text).readable).toEqual([
    { line: 3, text: '하나' },
    { line: 7, text: '둘' },
  ]);
});

it('reads on below code that begins and ends on one line', () => {
  const text = '```npm install``` 을 먼저\n- [ ] 하나\n````\n코드\n````\n# 둘';
  expect(readableLines(text).readable.map(({ line }) => line)).toEqual([0, 1, 5]);
  expect(noteHeadings(text)).toEqual([{ level: 1, text: '둘', line: 5 }]);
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
  ['---|:---:', null],
  ['---: | ---', null],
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

it.each([
  ['설치-하기', 1],
  ['설치 하기'.normalize('NFD'), 1],
  ['whats-new-in-12', 2],
  ['예', 3],
  ['예-1', 4],
  ['예-2', null],
  ['use-it', 5],
  ['쓰는-법', 5],
  ['옛-이름', 6],
  ['새-이름', 6],
  ['crypto-constants', 8],
  ['cryptoconstants', 7],
  ['Crypto.constants', 7],
  ['a_b', 9],
  ['top', 0],
  ['없는-절', null],
])('"#%s" leads to line %j', (name, line) => {
  const headings = ['# 설치 _하기_', "## What's New in [1.2](a.md)?", '### 예', '### 예'];
  const named = ['## 쓰는 법 {#use-it}', '## <a id="옛-이름"></a>새 이름'];
  const alike = ['## `crypto.constants`', '## Crypto constants', '### `a_b`'];
  const body = ['첫 줄', ...headings, ...named, ...alike].join('\n');
  expect(findHeading(body, name)).toBe(line);
});
