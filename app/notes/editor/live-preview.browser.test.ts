import { EditorView } from '@codemirror/view';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

import { dividerLines } from './divider-lines';
import type { LinkHost } from './link-host';
import { livePreview } from './live-preview';
import { scrollMarkdown } from './markdown';

const openLink = vi.fn<LinkHost['openLink']>();
const openAddress = vi.fn<LinkHost['openAddress']>();
const host: LinkHost = { imageUrl: async () => null, openLink, openAddress };
let view: EditorView | undefined;

afterEach(() => {
  view?.destroy();
  openLink.mockClear();
});

function draw(doc: string): EditorView {
  const extensions = [scrollMarkdown, livePreview(host), dividerLines];
  const selection = { anchor: doc.length };
  view = new EditorView({ doc, selection, parent: document.body, extensions });
  return view;
}

const linesOf = ({ contentDOM }: EditorView): (string | null)[] =>
  Array.from(contentDOM.querySelectorAll('.cm-line'), (line) => line.textContent);

describe('a line that is not being written', () => {
  it.each([
    ['# 제목', '제목', 'vk-h1'],
    ['#', '#', null],
    ['글\n---', '글', 'vk-rule'],
    ['--- 오후 ---', '', 'vk-rule[data-label="오후"]'],
    ['<!-- vesk-page: 2 -->', '', 'vk-rule[data-label="페이지"]'],
    ['**굵은** *말*과 ~~지운~~ ==형광==', '굵은 말과 지운 형광', 'vk-hl'],
    ['`a` \\*', 'a \\*', 'vk-code'],
    ['> [!note] 말', '[!note] 말', 'vk-quote.vk-callout'],
    ['- 항목', '- 항목', 'vk-point.is-drawn'],
    ['  - [/] 할 일', '  - [/] 할 일', 'vk-task .vk-check.is-half'],
    ['[[노트#절|보이는 글]]', '보이는 글', 'vk-wiki[data-target="노트"]'],
    ['[글](a.md "제목")', '글', 'vk-link[data-href="a.md"][title="a.md"]'],
    ['[글 **하나**](a.md)', '글 하나', 'vk-link .vk-strong'],
    ['[메모] 말 [](a.md)', '[메모] 말 [](a.md)', null],
    ['2025. 11. 4. 비', '2025. 11. 4. 비', null],
  ])('%j reads %j', (text, shown, drawn) => {
    const { contentDOM } = draw(`${text}\n`);
    expect(contentDOM.querySelector('.cm-line')?.textContent).toBe(shown);
    const classes = contentDOM.querySelectorAll(drawn ? `.${drawn}` : '[class^="vk-"]');
    expect(classes.length).toBe(drawn ? 1 : 0);
  });

  it.each([
    ['- [x] 장보기 #집 %11-04', ['장보기', '%11-04']],
    ['- [x] **장보기 #집 먼저**', ['장보기', '먼저']],
  ])('strikes %j through, but not its tags', (quest, words) => {
    const { contentDOM } = draw(quest);
    const struck = Array.from(contentDOM.querySelectorAll('.vk-done'), (done) => done.textContent);
    expect(struck).toEqual(words);
  });

  it('leaves code as it is', () => {
    const code = ['```', '--- a/글.md ---', '# 말', '```'];
    expect(linesOf(draw(code.join('\n')))).toEqual(code);
  });
});

it('shows the marks of the line that is being written, and of no other', async () => {
  const editor = draw('# 하나\n**둘**');
  editor.focus();
  await expect.poll(() => linesOf(editor)).toEqual(['하나', '**둘**']);
  editor.dispatch({ selection: { anchor: 0 } });
  expect(linesOf(editor)).toEqual(['# 하나', '둘']);
  editor.contentDOM.blur();
  await expect.poll(() => linesOf(editor)).toEqual(['하나', '둘']);
});

it('a double click selects the word that was pressed, though marks show after the first press', async () => {
  const editor = draw('# 하나 둘\n끝');
  editor.focus();
  await expect.poll(() => linesOf(editor)).toEqual(['하나 둘', '끝']);
  const { left = 0, top = 0 } = editor.coordsForChar(5) ?? {};
  for (const detail of [1, 2]) {
    for (const type of ['mousedown', 'mouseup']) {
      const options = { bubbles: true, buttons: 1, detail, clientX: left + 4, clientY: top + 4 };
      editor.contentDOM.dispatchEvent(new MouseEvent(type, options));
    }
    await expect.poll(() => linesOf(editor)).toEqual(['# 하나 둘', '끝']);
  }
  const { from, to } = editor.state.selection.main;
  expect(editor.state.sliceDoc(from, to)).toBe('둘');
});

it('opens the link in which the cursor stands, by keyboard', async () => {
  const editor = draw('[[노트]]와 [여기](https://a.b), [옆 글](<옆 글.md#절>)');
  editor.focus();
  for (const anchor of [3, 10, 29]) {
    editor.dispatch({ selection: { anchor } });
    await userEvent.keyboard('{Control>}{Enter}{/Control}');
  }
  expect(openLink.mock.calls).toEqual([
    ['노트', false],
    ['https://a.b', true],
  ]);
  expect(openAddress.mock.calls).toEqual([['옆 글.md#절']]);
});
