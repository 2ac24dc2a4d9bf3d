import { EditorView } from '@codemirror/view';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected } from '../test-selected-text';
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
  const state = openSelected(text, [scrollMarkdown, halfFences, quotedLines]);
  expect(copiedText(state)).toBe(expected);
});

it('copies the whole line of a quote when nothing is selected', () => {
  const state = openSelected('> 가|나', quotedLines);
  const [filter] = state.facet(EditorView.clipboardOutputFilter);
  expect(filter?.('> 가나', state)).toBe('> 가나');
});
