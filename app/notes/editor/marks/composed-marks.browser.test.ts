import { afterEach, expect, it, vi } from 'vitest';
import { cdp } from 'vitest/browser';

afterEach(() => vi.useRealTimers());

it.each([
  ['말 **굵‹게** 하›고 끝', ['한'], '말 **굵한**고 끝'],
  ['```js‹\n›글\n```', ['한'], '```js\n한글\n```'],
  // The blank comes before the page has time for anything else.
  ['**‹굵게›**', ['한', ' '], '**한** '],
])(
  'what is composed on a phone in %j is as if written at once',
  async (written, typed, expected) => {
    // The kit looks at this once, when it is loaded.
    const agent = navigator.userAgent.replace('Linux', 'Linux; Android 14');
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);
    const { history, undo } = await import('@codemirror/commands');
    const { EditorView } = await import('@codemirror/view');
    const { composedMarks } = await import('./composed-marks');
    const { keptMarks } = await import('./kept-marks');
    const { keptBlocks } = await import('../blocks/kept-blocks');
    const { scrollMarkdown } = await import('../markdown');
    const doc = written.replace(/[‹›]/g, '');
    const view = new EditorView({
      doc,
      selection: { anchor: written.indexOf('‹'), head: written.indexOf('›') - 1 },
      parent: document.body,
      extensions: [history(), scrollMarkdown, keptMarks, composedMarks, keptBlocks],
    });
    view.focus();
    // A busy machine makes pauses, which would part what is undone.
    vi.setSystemTime(Date.now());
    expect(Reflect.get(view.contentDOM, 'editContext')).toBeTruthy();
    for (const text of ['ㅎ', '하', '한']) {
      await cdp().send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    }
    await Promise.all(typed.map((text) => cdp().send('Input.insertText', { text })));
    await expect.poll(() => view.state.doc.toString()).toBe(expected);
    undo(view);
    expect(view.state.doc.toString()).toBe(doc);
    view.destroy();
  },
);
