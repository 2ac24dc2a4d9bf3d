import { insertNewlineAndIndent } from '@codemirror/commands';
import type { StateCommand } from '@codemirror/state';
import { expect, it } from 'vitest';

import { openSelected } from '../test-selected-text';
import { continueList, passDates } from './list-keys';
import { scrollMarkdown } from '../markdown';
import { partedWords } from './parted-words';

it.each([
  ['하나| 둘', '하나 \n둘'],
  ['하나 |둘', '하나 \n둘'],
  ['- 하나 |둘', '- 하나 \n- 둘'],
  ['- 하나 |', '- 하나\n- '],
  ['- [ ] 하나| %2-03 둘', '- [ ] 하나 \n- [ ]  %2-03 둘'],
  ['- [ ] 하나| %2-03 #집', '- [ ] 하나 %2-03 #집\n- [ ] '],
  ['- [ ] 하나 ‹둘› #집', '- [ ] 하나 \n- [ ]  #집'],
  ['  |하나', '\n  하나'],
  ['```\n하나| 둘', '```\n하나\n둘'],
  ['```\n- 하나| #둘', '```\n- 하나\n#둘'],
])('Enter parts %j into %j', (text, expected) => {
  let state = openSelected(text, [scrollMarkdown, partedWords]);
  const press = (run: StateCommand) => run({ state, dispatch: (tr) => (state = tr.state) });
  [passDates, continueList, insertNewlineAndIndent].some(press);
  expect(state.doc.toString()).toBe(expected);
});
