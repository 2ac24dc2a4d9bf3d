import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { removeToWords } from './lists/list-keys';
import { openAlone, writeAfter, textOf } from './test-open-scroll';

it.each([
  ['- [ ] 하나', '2- [ ] 1하나'],
  ['> 하나', '2> 1하나'],
  ['## 하나', '2## 1하나'],
])(
  'Home goes to the first word of %j, and from there to the start of the line',
  async (text, expected) => {
    const { view } = await openAlone(text);
    writeAfter(view, '하나');
    await userEvent.keyboard('{Home}1{Home}{Home}2');
    expect(textOf(view)).toBe(expected);
  },
);

it.each([
  ['## 하나\n둘 셋', '{Home}{ArrowDown}1', '## 하나\n1둘 셋'],
  ['- 하나\n1월 둘', '{Home}{Home}{Shift>}{ArrowDown}{/Shift}{Delete}', '1월 둘'],
  ['- 하나\n둘 셋', '{Home}{Shift>}{ArrowDown}{/Shift}{Delete}', '둘 셋'],
])(
  'down leads from the start of a line to that of the next: %j, %s, %j',
  async (text, keys, expected) => {
    const { view } = await openAlone(text);
    writeAfter(view, '하나');
    await userEvent.keyboard(keys);
    expect(textOf(view)).toBe(expected);
  },
);

it('what is written first, or after Ctrl+Home, belongs to the words of a heading', async () => {
  const { view } = await openAlone('# 가\n나');
  view.focus();
  await userEvent.keyboard('1{Control>}{End}{Home}{/Control}2');
  expect(textOf(view)).toBe('# 21가\n나');
});

it.each(['{ArrowUp}', '{ArrowUp}{ArrowUp}', '{PageUp}'])(
  '%s at the top leads to the words of the first line',
  async (keys) => {
    const { view } = await openAlone('# 가나\n다');
    writeAfter(view, '나');
    await userEvent.keyboard(`${keys}1`);
    expect(textOf(view)).toBe('# 1가나\n다');
  },
);

it('going word by word passes the signs of items and headings', async () => {
  const { view } = await openAlone('# 가\n- [ ] 하나 둘');
  writeAfter(view, '둘');
  await userEvent.keyboard('{Control>}{ArrowLeft>4/}{/Control}1');
  await userEvent.keyboard('{Control>}{ArrowRight>2/}{/Control}2');
  expect(textOf(view)).toBe('# 1가\n- [ ] 하나2 둘');
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}3');
  expect(textOf(view)).toBe('# 1가\n- [ ] 3하나2 둘');
});

it('what deletes back to the start of a line on a Mac leaves the signs of an item', async () => {
  const { view } = await openAlone('- [ ] 하나 둘');
  writeAfter(view, '하나');
  expect(removeToWords(view)).toBe(true);
  expect(removeToWords(view)).toBe(false);
  expect(textOf(view)).toBe('- [ ]  둘');
});
