import { expect, it, vi } from 'vitest';
import { cdp } from 'vitest/browser';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession } from '~/vault/session';

it('what others wrote in the line shows on a phone, too, once the syllable there is done', async () => {
  // The kit looks at this once, when it is loaded.
  const agent = navigator.userAgent.replace('Linux', 'Linux; Android 14');
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);
  const { EditorView } = await import('@codemirror/view');
  const { paneSync, reloadBody } = await import('./shared-typing');
  const session = beginSession(makeMemoryVault({ files: {} }));
  const extensions = paneSync(session, '글.md');
  const view = new EditorView({ doc: '하나\n', parent: document.body, extensions });
  view.focus();
  view.dispatch({ selection: { anchor: 3 } });
  expect(Reflect.get(view.contentDOM, 'editContext')).toBeTruthy();
  await cdp().send('Input.imeSetComposition', { text: '두', selectionStart: 1, selectionEnd: 1 });
  reloadBody(view, '하나\n두 셋');
  expect(view.state.doc.toString()).toBe('하나\n두');
  await cdp().send('Input.insertText', { text: '두' });
  await expect.poll(() => view.state.doc.toString()).toBe('하나\n두 셋');
  view.destroy();
  endSession();
});
