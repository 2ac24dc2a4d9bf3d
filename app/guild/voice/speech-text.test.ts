import { expect, test } from 'vitest';

import {
  bubblePieces,
  captionPieces,
  speakableText,
  speechText,
  splitLongSentences,
  splitSentences,
} from './speech-text';

test('Markdown is read as its words', () => {
  const markdown = [
    '## 오늘 **할 일**',
    '- *청소* 와 `빨래`',
    '  2) [등대](https://a.example/b) 보기: www.a.example',
    '```js\nconst a = 1;\n```',
    '---',
    '> 인용 ~~아님~~',
    '| 이름 | 나이 |',
    '| :--- | ---: |',
    '| 민지 | 3.5 |',
    '\t들여쓴 코드',
    '```',
    'npm start',
    '```',
  ].join('\r\n');
  expect(speechText(markdown)).toBe(
    ['오늘 할 일', '청소 와 빨래', '등대 보기:', '인용 아님', '이름 나이', '민지 3.5'].join('\n'),
  );
  expect(speakableText('하나 \n\n 둘')).toBe('하나 둘');
});

test.each([
  ['3.5 킬로야. 좋네', ['3.5 킬로야.', '좋네']],
  ['「行こう！」と言った。', ['「行こう！」', 'と言った。']],
  ['음…!! 그래\n…응', ['음…!!', '그래', '…', '응']],
  [' \n ', []],
])('%j has the sentences %j', (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

const long = (length: number) => '가'.repeat(length);
const lengths = (pieces: readonly string[]) => pieces.map((piece) => piece.length);

test('pieces for the voice are short first, and whole sentences with captions', () => {
  expect(lengths(splitLongSentences(long(300), 120))).toEqual([120, 120, 60]);
  expect(lengths(splitLongSentences(`${long(50)}, ${long(100)},${long(9)}`, 120))).toEqual([
    51, 101, 9,
  ]);
  const three = [1, 2, 3].map(() => `${long(29)}.`).join(' ');
  expect(lengths(bubblePieces(three))).toEqual([30, 61]);
  expect(lengths(captionPieces(three))).toEqual([30, 30, 30]);
  expect(captionPieces('응. 그래! 오늘은 가자.')).toEqual(['응. 그래!', '오늘은 가자.']);
  expect(bubblePieces('はい。行こう。')).toEqual(['はい。行こう。']);
});
