import { standardKeymap } from '@codemirror/commands';
import { drawSelection, EditorView, keymap } from '@codemirror/view';
import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { editorPrefDefaults, editorPrefs, setEditorPref } from '~/workspace/editor-prefs';

import { lineNumbers } from './line-numbers';
import { scrollMarkdown } from './markdown';
import { typewriter } from './typewriter';
import { writingView } from './writing-view';

let view: EditorView | undefined;

afterEach(() => {
  view?.destroy();
  document.querySelector('main')?.remove();
  editorPrefs.set(editorPrefDefaults);
});

/** An editor in a pane of 400 pixels. */
function open(doc: string): EditorView {
  const pane = document.body.appendChild(document.createElement('main'));
  pane.style.cssText = 'height: 400px; overflow: auto; font: 16px/28px sans-serif';
  const extensions = [
    ...[drawSelection(), keymap.of(standardKeymap), scrollMarkdown],
    ...[lineNumbers(), writingView(), typewriter()],
  ];
  view = new EditorView({ doc, parent: pane, extensions });
  return view;
}

const nextFrame = () => new Promise(requestAnimationFrame);

it('the typewriter holds the line that is written by keys, and follows no press', async () => {
  const editor = open('줄\n'.repeat(200));
  const pane = editor.dom.parentElement;
  const height = () => {
    const { top = 0, bottom = 0 } = editor.coordsAtPos(editor.state.selection.main.head) ?? {};
    return Math.round(((top + bottom) / 2 - (pane?.getBoundingClientRect().top ?? 0)) / 4);
  };
  setEditorPref('typewriter', true);
  setEditorPref('typewriterAt', 30);
  editor.dispatch({ selection: { anchor: 200 }, scrollIntoView: true });
  editor.focus();
  for (const key of ['a', '{ArrowDown}', '{Enter}']) {
    await userEvent.keyboard(key);
    await nextFrame();
    expect(height()).toBe(30);
  }
  const scrolled = pane?.scrollTop;
  const place = { clientX: 20, clientY: (pane?.getBoundingClientRect().top ?? 0) + 370 };
  for (const type of ['mousedown', 'mouseup']) {
    const options = { bubbles: true, cancelable: true, detail: 1, ...place };
    editor.contentDOM.dispatchEvent(new MouseEvent(type, options));
  }
  await nextFrame();
  expect([pane?.scrollTop, height() > 85]).toEqual([scrolled, true]);

  editor.dispatch({ selection: { anchor: editor.state.doc.length }, scrollIntoView: true });
  await userEvent.keyboard('b');
  await nextFrame();
  expect(height()).toBe(30);
});

it('preferences reach editors that are open', async () => {
  const editor = open('# 제목\n\n```\n코드\n```\n#제목 아님');
  const rows = () =>
    Array.from(document.querySelectorAll('.vk-ln-gutter .cm-gutterElement'), (row) =>
      [row.textContent, ...row.classList].filter((name) => name !== 'cm-gutterElement').join(' '),
    ).filter((row) => row !== '');
  expect(rows()).toEqual([]);
  setEditorPref('lineNumbers', true);
  setEditorPref('focus', true);
  await nextFrame();
  expect(rows()).toEqual([
    '1 vk-g-h1',
    '2',
    '3 vk-g-code is-opening',
    '4 vk-g-code',
    '5 vk-g-code',
    '6',
  ]);
  expect(editor.dom.className).toContain('vk-focus');
  expect(editor.dom.querySelector('.cm-activeLine')?.textContent).toBe('# 제목');
});

it('the cursor stays at its letter when the text is set differently', async () => {
  const editor = open('가나다');
  editor.dispatch({ selection: { anchor: 3 } });
  editor.focus();
  const gap = () => {
    const cursor = editor.dom.querySelector('.cm-cursor')?.getBoundingClientRect().left ?? 0;
    return Math.abs(cursor - (editor.coordsAtPos(3)?.left ?? 0));
  };
  await expect.poll(gap).toBeLessThan(2);
  editor.dom.style.letterSpacing = '10px';
  expect(gap()).toBeGreaterThan(20);
  setEditorPref('tracking', 10);
  await expect.poll(gap).toBeLessThan(2);
});
