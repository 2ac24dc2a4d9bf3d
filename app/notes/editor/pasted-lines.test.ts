import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from './markdown';
import { pastedItems } from './pasted-items';

it.each([
  ['- [ ] 하나\n- [ ] ', '- [x] 둘\n- 셋', '- [ ] 하나\n- [x] 둘\n- 셋'],
  ['> - ', '1. 하나\n2. 둘', '> 1. 하나\n> 2. 둘'],
  ['- 하나\n  - ', '- 둘\n  - 셋\n\n- 넷', '- 하나\n  - 둘\n    - 셋\n\n  - 넷'],
  ['- 하나\n    - ', '  - 둘\n  - 셋', '- 하나\n    - 둘\n    - 셋'],
  ['- ', '  - 하나\n- 둘', '- 하나\n- 둘'],
  ['- [ ] ', '하나\n- 둘', '- [ ] 하나\n- 둘'],
  ['- 하나', '- 둘', '- 하나- 둘'],
  ['', '- 하나', '- 하나'],
  ['```\n- ', '- 하나', '```\n- - 하나'],
])('behind %j, a pasted %j makes %j', (doc, pasted, expected) => {
  const state = EditorState.create({
    doc,
    selection: { anchor: doc.length },
    extensions: [scrollMarkdown, pastedItems],
  });
  const tr = state.update({ ...state.replaceSelection(pasted), userEvent: 'input.paste' });
  expect(tr.newDoc.toString()).toBe(expected);
  expect(tr.newSelection.main.head).toBe(expected.length);
});

it('leaves a line that comes in above an empty item as it is', () => {
  const state = EditorState.create({
    doc: '- ',
    selection: { anchor: 2 },
    extensions: [scrollMarkdown, pastedItems],
  });
  const tr = state.update({
    changes: { from: 0, insert: '- 1. 하나\n' },
    userEvent: 'input.paste',
  });
  expect(tr.newDoc.toString()).toBe('- 1. 하나\n- ');
});
