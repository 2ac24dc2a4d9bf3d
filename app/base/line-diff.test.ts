import { expect, test } from 'vitest';

import { diffCounts, diffHunks, diffLines, hunkMarkers, hunkRevertChange } from './line-diff';

/** Each line with its kind before it, joined by blanks. */
const shown = (old: string, current: string) =>
  diffLines(old, current)
    .map(({ kind, text }) => kind + text)
    .join(' ');

test.each([
  ['equal texts', 'a\nb', 'a\nb', '=a =b'],
  ['a new text', '', 'a\nb', '+a +b'],
  ['other line ends', 'a\r\nb', 'a\nb', '=a =b'],
  ['a last line break', 'a', 'a\n', '=a +'],
  ['a replaced line', 'a\nb\nc', 'a\nx\nc', '=a -b +x =c'],
  ['lines moved about', 'a\nb\nc\na\nb\nb\na', 'c\nb\na\nb\na\nc', '-a -b =c +b =a =b -b =a +c'],
])('%s', (_, old, current, expected) => {
  expect(shown(old, current)).toBe(expected);
});

const lines = (count: number, word: string) =>
  Array.from({ length: count }, (_, index) => `${word} ${index}`).join('\n');

test('texts that have nothing in common are compared in little time and memory', () => {
  const counts = diffCounts(`제목\n${lines(20_000, 'a')}\n끝`, `제목\n${lines(20_000, 'b')}\n끝`);
  expect(counts).toEqual({ added: 20_000, removed: 20_000 });
});

test.each([
  ['b\nc', 'a\nb\nc', [1, 'add']],
  ['a\nb\nc', 'b\nc', [1, 'delTop']],
  ['a\nb\nc', 'a\nc', [1, 'del']],
  ['a\nb\nc', 'a\nx\ny\nc', [2, 'mod'], [3, 'mod']],
] as const)('%j became %j', (old, current, ...marks) => {
  expect([...hunkMarkers(diffHunks(old, current))]).toEqual(marks);
});

test('every change can be taken back alone, and all of them together give the old text', () => {
  const pieces = ['', 'a', 'b', '\n', 'a\n', '\na', 'a\nb', 'b\na\n', 'a\na\nb', 'x\na\ny\nb\nz'];
  for (const old of pieces) {
    for (const current of pieces) {
      let text = current;
      for (let [hunk] = diffHunks(old, text); hunk; [hunk] = diffHunks(old, text)) {
        const left = diffHunks(old, text).length;
        const { from, to, insert } = hunkRevertChange(text, hunk);
        text = text.slice(0, from) + insert + text.slice(to);
        expect(diffHunks(old, text), `${old} → ${current}`).toHaveLength(left - 1);
      }
      expect(text).toBe(old);
    }
  }
});
