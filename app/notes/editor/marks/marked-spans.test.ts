import { ChangeSet, Text } from '@codemirror/state';
import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { type Span, writeMarks } from './marked-spans';

const kinds = [
  ['**', '**'],
  ['*', '*'],
  ['~~', '~~'],
  ['`', '`'],
  ['``', '``'],
  ['[[', ']]'],
  ['[', '](u)'],
] as const;

const words = '가나 다 라마';

test('spans that overlap in whatever way get marks in the end, and the words stay', () => {
  for (let seed = 1; seed <= 5000; seed++) {
    const draw = mulberry32(seed);
    const random = (below: number) => Math.floor(draw() * below);
    const spans = Array.from({ length: 1 + random(5) }, (): Span => {
      const [opening, closing] = kinds[random(kinds.length)] ?? kinds[0];
      const from = random(words.length + 1);
      const to = from + random(words.length + 1 - from);
      return { from, to, opening, closing, holds: random(2) > 0, isWhole: random(2) > 0 };
    });
    const text = Text.of([words]);
    const { changes } = writeMarks(text, [], spans, random(words.length + 1));
    const marked = ChangeSet.of(changes ?? [], text.length)
      .apply(text)
      .toString();
    expect(marked.replace(/[*~`[]|\](?:\]|\(u\))/g, ''), `seed ${seed}: ${marked}`).toBe(words);
  }
});
