import { history } from '@codemirror/commands';
import { EditorView } from '@codemirror/view';
import { afterEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { editorPrefDefaults, editorPrefs } from '~/workspace/editor-prefs';

import { FormatBar } from './format-bar';

let view: EditorView | undefined;

afterEach(() => {
  clearPage();
  view?.destroy();
  editorPrefs.set(editorPrefDefaults);
});

it('changes the text and leaves the keyboard to it', async () => {
  drawPage(<FormatBar view={null} canUndo={false} canRedo={false} />);
  const bold = page.getByRole('button', { name: '굵게' });
  const undo = page.getByRole('button', { name: '실행 취소' });
  await expect.element(bold).toBeDisabled();

  view = new EditorView({ doc: '굵게', extensions: history(), parent: document.body });
  view.dispatch({ selection: { anchor: 0, head: 2 } });
  view.focus();
  drawPage(<FormatBar view={view} canUndo={false} canRedo={false} />);
  await expect.element(undo).toBeDisabled();
  await bold.click();
  expect([view.state.doc.toString(), view.hasFocus]).toEqual(['**굵게**', true]);
  drawPage(<FormatBar view={view} canUndo canRedo={false} />);
  await undo.click();
  expect([view.state.doc.toString(), view.hasFocus]).toEqual(['굵게', true]);
});

it('sets the text while a number is still being typed', async () => {
  drawPage(<FormatBar view={null} canUndo={false} canRedo={false} />);
  await page.getByRole('button', { name: '글 모양' }).click();
  const size = page.getByRole('spinbutton', { name: '크기' });
  const stored = () => editorPrefs.get().size;
  for (const [typed, shown, expected] of [
    ['3', 3, 12],
    ['30', 30, 28],
    ['', null, 28],
  ] as const) {
    await userEvent.fill(size, typed);
    await expect.element(size).toHaveValue(shown);
    expect(stored()).toBe(expected);
  }
  await userEvent.tab();
  await expect.element(size).toHaveValue(28);

  const reset = page.getByRole('button', { name: '기본값으로' });
  await reset.click();
  expect(editorPrefs.get()).toEqual(editorPrefDefaults);
  await expect.element(reset).not.toBeInTheDocument();
});
