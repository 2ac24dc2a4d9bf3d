import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { halfFences } from './half-fences';
import { quotedLines } from './quoted-lines';
import { copiedText } from './returned-text';

it.each([
  ['> ‹가\n> 나›', '가\n나'],
  ['‹> 가\n> 나›', '> 가\n> 나'],
  ['> > 가‹나\n> > - 다\n>\n> 라›', '나\n- 다\n>\n> 라'],
  ['> ‹```\n> 가\n> ```›', '```\n가\n```'],
  ['> ```\n> 가‹나\n> 다\n> ```\n글›', '```\n나\n다\n```\n글'],
])('of %j, %j is copied', (text, expected) => {
  const state = EditorState.create({
    doc: text.replace(/[‹›]/g, ''),
    selection: { anchor: text.indexOf('‹'), head: text.indexOf('›') - 1 },
    extensions: [scrollMarkdown, halfFences, quotedLines],
  });
  expect(copiedText(state)).toBe(expected);
});
