import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { beforeSyllable } from './before-syllable';
import { fenceEdges } from './blocks/fence-edges';
import { wholeLines } from './blocks/whole-lines';
import { wordsPlaces } from './blocks/words-place';
import { scrollMarkdown } from './markdown';
import { keptMarks } from './marks/kept-marks';

// "‹" and "›" hold the selection, or "|" is the cursor.
it.each([
  ['가 **‹나›** 다', '가 **|** 다'],
  ['‹글\n›- [ ] 가', '|\n- [ ] 가'],
  ['- ```\n  `|``', '- ```\n  |\n  ```'],
  ['글\n|```\n가\n```', '글\n|\n```\n가\n```'],
  ['> ```\n> 가\n> ```|', '> ```\n> 가\n> ```\n> |'],
  ['가 **~~나 다‹~~**›', '가 **~~나 다~~|**'],
  ['# ‹~~›나 다~~', '# |~~나 다~~'],
  ['가|', null],
  // With nothing between them, these marks would open code.
  ['~~‹가›~~\n나', '|\n나'],
])('%j is %j before a syllable is composed there', (text, expected) => {
  const anchor = text.search(/[‹|]/);
  const head = Math.max(anchor, text.indexOf('›') - 1);
  const state = EditorState.create({
    doc: text.replace(/[‹›|]/g, ''),
    selection: { anchor, head },
    extensions: [scrollMarkdown, keptMarks, wordsPlaces, wholeLines, fenceEdges],
  });
  const spec = beforeSyllable(state);
  const { newDoc, newSelection } = state.update(spec ?? {});
  const { head: place } = newSelection.main;
  expect(spec && `${newDoc.sliceString(0, place)}|${newDoc.sliceString(place)}`).toBe(expected);
});
