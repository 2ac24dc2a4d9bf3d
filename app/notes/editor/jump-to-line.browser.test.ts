import type { EditorView } from '@codemirror/view';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

import { openScrollAtLine } from '~/workspace/line-jump';

import { open, show, openAlone } from './test-open-scroll';

describe('a jump', () => {
  const text = `---\n상태: 진행\n---\n${'줄\n'.repeat(99)}- [ ] 할 일\n${'줄\n'.repeat(99)}`;
  const lineOf = (view: EditorView) => view.state.doc.lineAt(view.state.selection.main.head).text;

  it('finds a quest by its line in the file, front matter counted', async () => {
    const { view } = await openAlone(text);
    openScrollAtLine('글.md', 102, '- [ ] 할 일');
    expect(lineOf(view)).toBe('- [ ] 할 일');
    await expect
      .poll(() => document.querySelector('.vk-line-flash')?.textContent)
      .toContain('할 일');
  });

  it('lights up its line for the whole time, also soon after another', async () => {
    await openAlone(text);
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    openScrollAtLine('글.md', 101, '줄');
    vi.advanceTimersByTime(1_000);
    openScrollAtLine('글.md', 102, '- [ ] 할 일');
    const lit = () => document.querySelector('.vk-line-flash')?.textContent;
    vi.advanceTimersByTime(1_599);
    expect(lit()).toContain('할 일');
    vi.advanceTimersByTime(1);
    expect(lit()).toBeUndefined();
  });

  it('keeps its line in sight while diagrams above it are drawn, until the user moves on', async () => {
    const diagram = '```mermaid\nflowchart TD\na --> b --> c --> d --> e --> f --> g\n```\n';
    const { view } = await openAlone(`${diagram.repeat(4)}- [ ] 할 일\n${'줄\n'.repeat(99)}`);
    const frame = view.dom.parentElement;
    if (frame) frame.style.cssText = 'flex: none; height: 400px; overflow: auto';
    openScrollAtLine('글.md', 16, '- [ ] 할 일');
    const drawings = () => [...document.querySelectorAll<HTMLElement>('.vk-diagram:has(svg)')];
    const fromMiddle = () => {
      const lines = [...document.querySelectorAll('.cm-line')];
      const line = lines.find(({ textContent }) => textContent.includes('할 일'));
      const [at, top] = [line, frame].map((element) => element?.getBoundingClientRect().top);
      return Math.abs((at ?? Infinity) - (top ?? 0) - 200);
    };
    await expect.poll(() => drawings().length).toBeGreaterThan(0);
    await expect.poll(fromMiddle).toBeLessThan(50);
    await userEvent.keyboard('{Shift}');
    for (const drawing of drawings().slice(0, 1)) drawing.style.height = '900px';
    await expect.poll(fromMiddle).toBeGreaterThan(50);
  });

  it('waits for an editor that is still opening', async () => {
    await open({ '글.md': text }, '글.md');
    openScrollAtLine('글.md', 50, '- [ ] 할 일');
    const [view] = await show();
    await expect.poll(() => view && lineOf(view)).toBe('- [ ] 할 일');
  });
});
