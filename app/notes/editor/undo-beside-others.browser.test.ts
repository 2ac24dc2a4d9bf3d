import { isolateHistory, redo, undo } from '@codemirror/commands';
import { describe, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { tellExternalChange } from '~/vault/changes';

import { openAlone, textOf, writeAfter } from './test-open-scroll';

describe('a scroll', () => {
  it('changed by another program loses nothing of it by undoing, but gets back what it took away', async () => {
    const { vault, view } = await openAlone('하나\n둘\n셋');
    writeAfter(view, '하나');
    await userEvent.keyboard('!');
    const change = async (text: string) => {
      vault.outside('글.md', text);
      tellExternalChange(['글.md']);
      await expect.poll(() => textOf(view)).toBe(text);
    };
    await expect.poll(() => vault.text('글.md')).toBe('하나!\n둘\n셋');
    await change('하나!\n둘과 반\n셋\n넷');
    undo(view);
    expect(textOf(view)).toBe('하나\n둘과 반\n셋\n넷');
    await expect.poll(() => vault.text('글.md')).toBe('하나\n둘과 반\n셋\n넷');
    await change('하나\n셋\n넷\n다섯');
    undo(view);
    expect(textOf(view)).toBe('하나\n둘과 반\n셋\n넷\n다섯');
    await expect.poll(() => vault.text('글.md')).toBe('하나\n둘과 반\n셋\n넷\n다섯');
    await change('하나\n둘과 반\n여섯 일곱\n넷\n다섯');
    undo(view);
    expect(textOf(view)).toBe('하나\n둘과 반\n여섯 일곱 셋\n넷\n다섯');
  });

  it.each([
    ['a syllable of others that went on', '둘ㄱ', '둘과 반'],
    ['a letter that others deleted', '둘째 제목', '둘째 제'],
    ['what others wrote in its place', '둘째 제목', '둘째 제 다섯'],
    ['bold words that others cut in two', '**둘 셋**', '둘\n셋'],
    ['a line that others moved', '둘 셋\n넷 다섯\n여섯', '넷 다섯\n여섯\n둘 셋'],
    [
      'the numbers of a list in which others wrote',
      '1. 둘\n2. 넷 잎\n3. 배 다섯',
      '1. 둘\n2. 셋\n3. 넷 잎\n4. 배 다섯',
    ],
  ])('leaves %s alone when the user undoes', async (_case, before, after) => {
    const { vault, view } = await openAlone(`하나\n\n${before}`);
    writeAfter(view, '하나');
    await userEvent.keyboard('!');
    await expect.poll(() => vault.text('글.md')).toBe(`하나!\n\n${before}`);
    vault.outside('글.md', `하나!\n\n${after}`);
    tellExternalChange(['글.md']);
    await expect.poll(() => textOf(view)).toBe(`하나!\n\n${after}`);
    undo(view);
    expect(textOf(view)).toBe(`하나\n\n${after}`);
  });

  it.each([
    ['a line that others put above it', '둘', '하나\n다섯 여섯\n둘', '하나\n다섯 여섯'],
    ['the tick that others gave it', '- [[ ] 둘', '하나\n- [x] 둘', '하나'],
    ['its day, changed in the calendar', '- [[ ] 둘 %1-5', '하나\n- [ ] 둘 %1-7 9:30 #집', '하나'],
  ])('undoes a new line beside %s', async (_case, typed, after, left) => {
    const { vault, view } = await openAlone('하나');
    writeAfter(view, '하나');
    await userEvent.keyboard(`{Enter}${typed}`);
    const written = textOf(view);
    await expect.poll(() => vault.text('글.md')).toBe(written);
    vault.outside('글.md', after);
    tellExternalChange(['글.md']);
    await expect.poll(() => textOf(view)).toBe(after);
    while (undo(view)) await Promise.resolve();
    expect(textOf(view)).toBe(left);
    while (redo(view)) await Promise.resolve();
    expect(textOf(view)).toBe(after);
  });

  it.each([
    ['', ''],
    ['in which the user had written ', ' 다섯'],
  ])(
    'has a cut line %sonce that others went on with when the cut is undone',
    async (_case, typed) => {
      const { vault, view } = await openAlone('하나\n둘\n셋');
      view.dispatch({ changes: { from: 4, insert: typed }, userEvent: 'input.type' });
      const cut = { from: 3, to: 5 + typed.length };
      const annotations = isolateHistory.of('full');
      view.dispatch({ changes: cut, userEvent: 'delete.cut', annotations });
      await expect.poll(() => vault.text('글.md')).toBe('하나\n셋');
      vault.outside('글.md', '하나\n둘 넷\n셋');
      tellExternalChange(['글.md']);
      await expect.poll(() => textOf(view)).toBe('하나\n둘 넷\n셋');
      undo(view);
      await Promise.resolve();
      expect(textOf(view)).toBe(`하나\n둘${typed} 넷\n셋`);
      redo(view);
      await Promise.resolve();
      expect(textOf(view)).toBe('하나\n둘 넷\n셋');
    },
  );

  it('undoes a word in a line that others moved, and goes on there', async () => {
    const { vault, view } = await openAlone('하나\n둘\n셋 넷');
    writeAfter(view, '하나');
    await userEvent.keyboard(' a');
    await expect.poll(() => vault.text('글.md')).toBe('하나 a\n둘\n셋 넷');
    vault.outside('글.md', '둘\n셋 넷\n하나 a');
    tellExternalChange(['글.md']);
    await expect.poll(() => textOf(view)).toBe('둘\n셋 넷\n하나 a');
    undo(view);
    await Promise.resolve();
    await userEvent.keyboard('!');
    expect(textOf(view)).toBe('둘\n셋 넷\n하나!');
  });

  it.each([
    ['of which others left nothing', ['하나!\n둘'], '하나\n둘'],
    ['that others took back themselves', ['하나!', '하나!\n둘!'], '하나!\n둘'],
  ])('undoes the step before one %s', async (_case, found, left) => {
    const { vault, view } = await openAlone('하나\n둘');
    for (const word of ['하나', '둘']) {
      writeAfter(view, word);
      await userEvent.keyboard('!');
    }
    await expect.poll(() => vault.text('글.md')).toBe('하나!\n둘!');
    for (const text of found) {
      vault.outside('글.md', text);
      tellExternalChange(['글.md']);
      await expect.poll(() => textOf(view)).toBe(text);
    }
    undo(view);
    await expect.poll(() => textOf(view)).toBe(left);
  });

  it('undoes what the user took out of the words of others', async () => {
    const { vault, view } = await openAlone('조 각\n');
    vault.outside('글.md', '조 각\n조각 하나\n');
    tellExternalChange(['글.md']);
    await expect.poll(() => textOf(view)).toContain('하나');
    view.dispatch({ changes: { from: 4, to: 5 }, userEvent: 'delete' });
    undo(view);
    await Promise.resolve();
    expect(textOf(view)).toBe('조 각\n조각 하나\n');
  });
});
