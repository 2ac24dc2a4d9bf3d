import { expect, it, vi } from 'vitest';
import { cdp } from 'vitest/browser';

it('what is composed on a phone over half of the bold words leaves no mark alone', async () => {
  // The kit looks at this once, when it is loaded.
  const agent = navigator.userAgent.replace('Linux', 'Linux; Android 14');
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);
  const { history, undo } = await import('@codemirror/commands');
  const { EditorView } = await import('@codemirror/view');
  const { composedMarks } = await import('./composed-marks');
  const { keptMarks } = await import('./kept-marks');
  const { scrollMarkdown } = await import('../markdown');
  const doc = '말 **굵게** 하고 끝';
  const view = new EditorView({
    doc,
    selection: { anchor: 5, head: 10 },
    parent: document.body,
    extensions: [history(), scrollMarkdown, keptMarks, composedMarks],
  });
  view.focus();
  expect(Reflect.get(view.contentDOM, 'editContext')).toBeTruthy();
  for (const text of ['ㅎ', '하', '한']) {
    await cdp().send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  }
  await cdp().send('Input.insertText', { text: '한' });
  await expect.poll(() => view.state.doc.toString()).toBe('말 **굵한**고 끝');
  undo(view);
  expect(view.state.doc.toString()).toBe(doc);
  view.destroy();
});
