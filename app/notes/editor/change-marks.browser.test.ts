import { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { afterEach, expect, it } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession } from '~/vault/session';
import { setEditorPref } from '~/workspace/editor-prefs';
import { closeHistoryDialog, historyDialogStore } from '~/workspace/history-request';

import { changeMarks } from './change-marks';
import { changedLines } from './change-state';

const path = '글.md';
const old = '하나\n둘\n셋\n넷\n다섯\n여섯';
const written = '하나\n둘둘\n셋\n다섯\n여섯\n일곱';
let view: EditorView;

afterEach(() => {
  view.destroy();
  endSession();
  setEditorPref('changeMarks', true);
  closeHistoryDialog();
});

/** An editor that holds another text than its scroll. */
async function open(readOnly = false): Promise<void> {
  const file = `---\n상태: 진행\n---\n${old}`;
  const session = beginSession(makeMemoryVault({ files: { [path]: file } }));
  view = new EditorView({
    parent: document.body,
    doc: written,
    extensions: [changeMarks(path, session), EditorState.readOnly.of(readOnly)],
  });
  await expect.poll(marks).toEqual(['mod', 'del', 'add']);
}

const marks = () =>
  Array.from(view.dom.querySelectorAll('.vk-qd'), (mark) =>
    mark.className.slice('vk-qd vk-qd-'.length),
  );

const peek = () => view.dom.querySelector<HTMLElement>('.vk-peek')?.innerText.split('\n');

const press = (name: string) =>
  view.dom.querySelector<HTMLElement>(`.vk-peek [aria-label="${name}"]`)?.click();

async function pressMark(index: number): Promise<void> {
  const mark = view.dom.querySelectorAll('.vk-qd')[index];
  mark?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
}

it('shows what stood at a mark, leads from change to change and takes one back', async () => {
  await open();
  expect(changedLines(view.state)).toEqual({ added: 1, changed: 1, removed: 1 });
  await pressMark(0);
  expect(peek()).toEqual(['바꿈', '1 / 3', '둘', '둘둘']);
  press('이전 변경');
  expect(peek()).toEqual(['더함', '3 / 3', '일곱']);
  press('다음 변경');
  press('다음 변경');
  expect(peek()).toEqual(['지움', '2 / 3', '넷']);
  press('파일 전체 견주기');
  expect(historyDialogStore.get().path).toBe(path);
  press('이 변경만 되돌리기');
  expect(view.state.doc.toString()).toBe('하나\n둘둘\n셋\n넷\n다섯\n여섯\n일곱');
  expect([marks(), peek()]).toEqual([['mod', 'add'], undefined]);
});

it('closes with Escape, with typing and by a second press', async () => {
  await open();
  const close = [
    () => userEvent.keyboard('{Escape}'),
    () => userEvent.keyboard('!'),
    () => pressMark(0),
  ];
  for (const way of close) {
    await pressMark(0);
    expect(peek()).toBeDefined();
    view.focus();
    await way();
    expect(peek()).toBeUndefined();
  }
});

it('leaves what is typed after a press on its words to the text', async () => {
  await open();
  view.focus();
  await pressMark(0);
  const words = view.dom.querySelector('.vk-peek .is-del');
  if (words) await userEvent.click(words);
  await expect.poll(() => getSelection()?.focusNode?.parentElement).toBe(words);
  await userEvent.keyboard('!');
  expect(view.state.doc.toString()).toBe(`!${written}`);
});

it('leaves the line breaks around it alone, also while Hangul is composed', async () => {
  await open();
  for (const line of [2, 3]) {
    await pressMark(0);
    expect(peek()).toBeDefined();
    view.dispatch({ selection: { anchor: view.state.doc.line(line).to } });
    view.focus();
    for (const text of ['ㅎ', '하', '한']) {
      await cdp().send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
      await new Promise(requestAnimationFrame);
    }
    await cdp().send('Input.insertText', { text: '한' });
    await userEvent.keyboard('!');
  }
  expect(view.state.doc.toString()).toBe('하나\n둘둘한!\n셋한!\n다섯\n여섯\n일곱');
});

it('follows the preference and leaves a scroll alone that can only be read', async () => {
  await open(true);
  await pressMark(0);
  press('이 변경만 되돌리기');
  expect(view.state.doc.toString()).toBe(written);
  setEditorPref('changeMarks', false);
  expect(peek()).toBeUndefined();
  await pressMark(1);
  setEditorPref('changeMarks', true);
  expect(peek()?.[1]).toBe('1 / 3');
});
