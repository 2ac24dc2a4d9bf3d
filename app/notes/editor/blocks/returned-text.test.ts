import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { listNumbers } from '../lists/list-numbers';
import { scrollMarkdown } from '../markdown';
import { halfFences } from './half-fences';
import { returnedText } from './returned-text';

it.each([
  ['```mermaid\n가\n‹나\n```\n글\n›\n말', '```mermaid\n나\n```\n글\n'],
  ['3. 가\n‹4. 나\n글\n›5. 다', '4. 나\n글\n'],
])('what is copied or cut from %j is there again when it is pasted', (text, copied) => {
  const doc = text.replace(/[‹›]/g, '');
  const selection = { anchor: text.indexOf('‹'), head: text.indexOf('›') - 1 };
  const extensions = [scrollMarkdown, listNumbers, halfFences, returnedText];
  const state = EditorState.create({ doc, selection, extensions });
  const over = state.update({ ...state.replaceSelection(copied), userEvent: 'input.paste' }).state;
  expect(over.doc.eq(state.doc)).toBe(true);
  expect(over.selection.main.head).toBe(selection.head);
  const cut = state.update({ ...state.replaceSelection(''), userEvent: 'delete.cut' }).state;
  expect(cut.doc.eq(state.doc)).toBe(false);
  const paste = { ...cut.replaceSelection(copied), userEvent: 'input.paste' };
  const after = cut.update(paste).state;
  expect(after.doc.toString()).toBe(doc);
  expect(after.selection.main.head).toBe(selection.head);
  // Elsewhere it is pasted like any other text.
  const moved = cut.update({ selection: { anchor: 0 } }).state;
  const elsewhere = { ...moved.replaceSelection('x'), userEvent: 'input.paste' };
  expect(moved.update(elsewhere).newDoc.toString()).toMatch(/^x/);
});
