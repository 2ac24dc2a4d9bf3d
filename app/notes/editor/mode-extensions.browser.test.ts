import { history, undo } from '@codemirror/commands';
import {
  EditorState,
  type Extension,
  StateField,
  type Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import { Decoration, EditorView, WidgetType } from '@codemirror/view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

import { appLogStore, clearAppLog } from '~/base/app-log';
import { modeRegistry, registerModeEntry } from '~/workspace/mode-registry';

import { modeExtensions, ScrollView } from './mode-extensions';

let view: EditorView;
/** The text as it would be saved. */
let told = '';

beforeEach(() => {
  view = new ScrollView({
    parent: document.body,
    doc: '처음\n',
    extensions: [
      history(),
      modeExtensions(),
      EditorView.updateListener.of(({ docChanged, state }) => {
        if (docChanged) told = state.doc.toString();
      }),
    ],
  });
  view.focus();
});
afterEach(() => {
  view.destroy();
  modeRegistry.set((registry) => ({ ...registry, editor: [] }));
  clearAppLog();
});

const add = (owner: string, extension: Extension) =>
  registerModeEntry('editor', { owner, extension });
const isChecked = () => view.contentDOM.spellcheck;
const checked = EditorView.contentAttributes.of({ spellcheck: 'true' });

const fail = (): never => {
  throw new Error('걸렸어요');
};
const failWhenTyped = ({ docChanged }: Transaction): TransactionSpec => (docChanged ? fail() : {});
class Broken extends WidgetType {
  toDOM = fail;
}
const broken = Decoration.set(Decoration.widget({ widget: new Broken() }).range(0));

test.each<[string, Extension]>([
  [
    'a state field',
    StateField.define({ create: () => 0, update: (_, tr) => +!!failWhenTyped(tr) }),
  ],
  ['a filter', EditorState.transactionFilter.of(failWhenTyped)],
  ['an extender', EditorState.transactionExtender.of(failWhenTyped)],
  ['an input handler', EditorView.inputHandler.of(fail)],
  [
    'an input handler that has written',
    EditorView.inputHandler.of((editor, _from, _to, _text, insert) => {
      editor.dispatch(insert());
      return fail();
    }),
  ],
  [
    'what it draws',
    EditorView.decorations.of(({ state }) => (state.doc.length > 3 ? broken : Decoration.none)),
  ],
  [
    'its own way to draw',
    EditorView.decorations.of(({ state }) => (state.doc.length > 3 ? fail() : Decoration.none)),
  ],
])('what is typed is kept though %s fails', async (_, extension) => {
  add('맞춤법', checked);
  const remove = add('시계', extension);
  await vi.waitFor(() => expect(isChecked()).toBe(true));
  await userEvent.keyboard('ab{Enter}c');
  expect([told, view.contentDOM.innerText.trim()]).toEqual(['ab\nc처음\n', 'ab\nc처음']);
  expect(appLogStore.get().map(({ text }) => text)).toEqual([
    expect.stringMatching(/^편집기 확장이 걸려 모드 확장을 뺐다 — 걸렸어요/),
  ]);
  expect(isChecked()).toBe(false);
  // What came from elsewhere goes in, too.
  view.dispatch({ changes: { from: 0, insert: '위\n' } });
  expect(told).toBe('위\nab\nc처음\n');
  while (undo(view));
  expect(told).toBe('처음\n');
  remove();
  await vi.waitFor(() => expect(isChecked()).toBe(true));
});

test('an extension that never lets go is not let in', async () => {
  add('시계', EditorState.transactionExtender.of(fail));
  await vi.waitFor(() => expect(appLogStore.get()).toHaveLength(1));
  expect(appLogStore.get()[0]?.text).toMatch(/^편집기 확장을 끼우지 못해 .* — 걸렸어요/);
  await userEvent.keyboard('가');
  expect(told).toBe('가처음\n');
});
