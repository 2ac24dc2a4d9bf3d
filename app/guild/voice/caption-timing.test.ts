import { expect, test } from 'vitest';

import {
  alignSpeechText,
  captionDisplayMs,
  cueReveal,
  lineAt,
  mapAlong,
  mapPiecesToSentences,
  pacedCue,
  wrapCaptionLines,
} from './caption-timing';

test('a line that nobody reads is shown sentence by sentence, and a little longer', () => {
  const sentences = ['비 온다.', '창문 닫았어?'];
  expect(captionDisplayMs(sentences.join(' '))).toBe(5_000);
  const shownAt = (now: number) => pacedCue(sentences, 0, now, 12)?.text;
  expect([0, 1_499, 1_500, 9_000].map(shownAt)).toEqual([
    '비 온다.',
    '비 온다.',
    '창문 닫았어?',
    '창문 닫았어?',
  ]);
});

test.each([
  [0, 0],
  [100, '저장했어?'.length],
  [500, '저장했어? 창밖에'.length],
  [1_000, '저장했어? 창밖에 비 온다.'.length],
  [5_000, '저장했어? 창밖에 비 온다.'.length],
])('after %i ms whole words are shown', (now, length) => {
  expect(cueReveal({ text: '저장했어? 창밖에 비 온다.', at: 0, ms: 1_000 }, now)).toBe(length);
});

test('a translation of as many sentences goes along with them, whatever their length', () => {
  const points = alignSpeechText(['가나다', '라'], ['あ', 'いうえおか']);
  expect(points).toEqual([
    [0, 0],
    [1, 3],
    [6, 4],
  ]);
  expect(mapAlong(points, 3.5, 0)).toBe(3.5);
});

test('other sentences are matched where they end at about the same place', () => {
  const points = alignSpeechText(
    ['가'.repeat(50), '나'.repeat(50)],
    ['あ'.repeat(45), 'い', 'う'.repeat(54)],
  );
  expect(points).toEqual([
    [0, 0],
    [46, 50],
    [100, 100],
  ]);
  const apart = alignSpeechText(
    ['가'.repeat(50), '나'.repeat(50)],
    ['あ'.repeat(20), 'い', 'う'.repeat(79)],
  );
  expect(apart).toHaveLength(2);
});

test('each piece of sound says its own sentences', () => {
  const text = '하나 둘. 셋 넷 다섯.';
  const [first, second] = mapPiecesToSentences(text, ['하나 둘.', '셋 넷 다섯.']);
  expect(first).toEqual([{ text: '하나 둘.', share: 0, span: 1, from: 0, to: 1, index: 0 }]);
  expect(second).toMatchObject([{ text: '셋 넷 다섯.', share: 0, span: 1, index: 1 }]);
  // Two pieces within one sentence.
  const [half, rest] = mapPiecesToSentences('가나다라마바사아.', ['가나다라', '마바사아.']);
  expect([half?.[0]?.to, rest?.[0]?.from]).toEqual([4 / 9, 4 / 9]);
});

test('lines break after a late comma, else between words', () => {
  const fits = (line: string) => line.trim().length <= 12;
  const text = '저장했어? 비 온다, 창문부터 닫고 와서 쉬어';
  const lines = wrapCaptionLines(text, fits);
  expect(lines).toEqual(['저장했어? 비 온다, ', '창문부터 닫고 와서 ', '쉬어']);
  expect(lines.join('')).toBe(text);
  expect(lineAt(lines, 15)).toEqual({ index: 1, start: 12 });
});
