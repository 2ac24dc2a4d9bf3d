import { EditorView } from '@codemirror/view';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, vi } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startDocuments } from '~/vault/documents/documents';
import { showFileList } from '~/vault/files/file-list';
import { beginSession, endSession } from '~/vault/session';
import { allGroups, focusedGroup } from '~/workspace/tabs/tab-layout';
import { currentLayout, openScroll, tabLayoutStore } from '~/workspace/tabs/tabs';

import { ScrollEditor } from './scroll-editor';

// Each test of a file that imports this has a vault, panes and a page of its own.
let root: Root;
let stopDocuments: () => void;
/** Words that one test left unsaved would come back in the same vault of the next. */
let key: string;

beforeEach(() => {
  // What is typed without a pause is undone in one step, also where a busy machine makes pauses.
  vi.setSystemTime(Date.now());
  key = `memory:${crypto.randomUUID()}`;
  const frame = document.body.appendChild(document.createElement('main'));
  frame.style.cssText = 'display: flex; flex-direction: column; height: 400px';
  root = createRoot(frame);
  stopDocuments = startDocuments();
});

afterEach(() => {
  root.unmount();
  stopDocuments();
  endSession();
  tabLayoutStore.set({ byVault: {} });
  document.querySelector('main')?.remove();
  vi.useRealTimers();
});

export async function open(
  files: Record<string, string | Uint8Array>,
  path: string,
): Promise<MemoryVault> {
  const vault = makeMemoryVault({ key, files });
  showFileList(beginSession(vault), await vault.list());
  openScroll(path);
  return vault;
}

/** Takes all panes from the screen. */
export const closeAll = (): void => root.render(null);

/** Draws all panes of the layout and resolves to their editors once they are there. */
export async function show(): Promise<readonly EditorView[]> {
  const layout = currentLayout();
  const groups = allGroups(layout).filter((group) => group.active !== null);
  const focus = focusedGroup(layout).id;
  root.render(
    groups.map(({ id, active }) => (
      <ScrollEditor key={id} path={active ?? ''} group={id} focused={id === focus} />
    )),
  );
  await expect.poll(() => document.querySelectorAll('.cm-editor').length).toBe(groups.length);
  return Array.from(document.querySelectorAll<HTMLElement>('.cm-editor'), (element) => {
    const view = EditorView.findFromDOM(element);
    if (!view) throw new Error('no editor');
    return view;
  });
}

/** The editor of a vault's only scroll. */
export async function openAlone(text: string | Uint8Array, path = '글.md') {
  const vault = await open({ [path]: text }, path);
  const [view] = await show();
  if (!view) throw new Error('no editor');
  return { vault, view };
}

/** Puts the cursor behind a text, as a press there would. */
export function writeAfter(view: EditorView, text: string): void {
  view.dispatch({ selection: { anchor: textOf(view).indexOf(text) + text.length } });
  view.focus();
}

export function buttonNamed(name: string): HTMLElement {
  const button = [...document.querySelectorAll('button')].find(
    ({ textContent }) => textContent === name,
  );
  if (!button) throw new Error(`no button ${name}`);
  return button;
}

export const textOf = (view: EditorView): string => view.state.doc.toString();

export function press(view: EditorView, selector: string, options: MouseEventInit = {}): void {
  const element = view.contentDOM.querySelector(selector);
  for (const type of ['mousedown', 'mouseup']) {
    element?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, ...options }));
  }
}
