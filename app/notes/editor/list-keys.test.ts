import { EditorState, type StateCommand } from '@codemirror/state';
import { describe, expect, it } from 'vitest';

import { continueList, removePrefix } from './list-keys';
import { listNumbers } from './list-numbers';
import { scrollMarkdown } from './markdown';

/** Runs a command on a text whose "|" is the cursor; null when the command leaves the key to others. */
function press(command: StateCommand, text: string, readOnly = false): string | null {
  let state = EditorState.create({
    doc: text.replace('|', ''),
    selection: { anchor: text.indexOf('|') },
    extensions: [scrollMarkdown, listNumbers, EditorState.readOnly.of(readOnly)],
  });
  if (!command({ state, dispatch: (tr) => (state = tr.state) })) return null;
  const { head } = state.selection.main;
  return `${state.sliceDoc(0, head)}|${state.sliceDoc(head)}`;
}

describe('continueList', () => {
  it.each([
    ['- 하나|', '- 하나\n- |'],
    ['- [x] 하나|', '- [x] 하나\n- [ ] |'],
    ['- [/] 하나|', '- [/] 하나\n- [ ] |'],
    ['  - [/] 하나 |둘', '  - [/] 하나\n  - [ ] |둘'],
    ['- [/] 하나\n- [/] |', '- [/] 하나\n|'],
    ['- 하나\n\n- 둘|', '- 하나\n\n- 둘\n- |'],
    ['1. 하나|\n2. 둘', '1. 하나\n2. |\n3. 둘'],
    ['> 말|', '> 말\n> |'],
    ['글|', null],
    ['2025. 11. 4. 비|', null],
  ])('makes %j into %j', (text, expected) => {
    expect(press(continueList, text)).toBe(expected);
  });
});

describe('removePrefix', () => {
  it.each([
    ['  - [ ] |', '  |'],
    ['  - [ ] |글', '  |글'],
    ['1. |글', '|글'],
    ['- [/]|', '|'],
    ['- [ ] 글|', null],
    ['글 - |', null],
  ])('makes %j into %j', (text, expected) => {
    expect(press(removePrefix, text)).toBe(expected);
  });

  it('leaves a read-only scroll alone', () => {
    expect(press(removePrefix, '- |', true)).toBeNull();
  });
});
