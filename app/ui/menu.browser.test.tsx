import { useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { Menu, type MenuItem } from './menu';
import { dismissNotice, noticeStore } from './notices';
import { clearPage, drawPage } from '../styles/test-page';

const rename = vi.fn(() => document.activeElement?.textContent);
const trash = vi.fn(async () => {
  throw new Error('휴지통이 가득 찼어요');
});
const items: readonly MenuItem[] = [
  { label: '새 창으로 열기', disabled: true },
  { label: '이름 바꾸기', icon: 'pencil', keys: 'F2', run: rename },
  { label: '지우기', danger: true, question: [{ label: '정말 휴지통으로', run: trash }] },
];

function MenuButton() {
  const [at, setAt] = useState<Element | null>(null);
  return (
    <>
      <button type="button" onClick={(event) => setAt(event.currentTarget)}>
        메뉴
      </button>
      {at && <Menu label="안개 파수꾼" items={items} at={at} onClose={() => setAt(null)} />}
    </>
  );
}

beforeEach(async () => {
  drawPage(<MenuButton />);
  await userEvent.click(page.getByRole('button', { name: '메뉴' }));
});
afterEach(() => {
  for (const { id } of noticeStore.get()) dismissNotice(id);
  vi.clearAllMocks();
  clearPage();
});

const menu = () => document.querySelector('[role="menu"]');
const focused = () => document.activeElement?.textContent;

it('runs an item after the menu has closed and given back the focus', async () => {
  expect(focused()).toBe('이름 바꾸기F2');
  await userEvent.keyboard('{Enter}');
  expect(rename).toHaveReturnedWith('메뉴');
  expect(menu()).toBeNull();
});

it('takes both presses of a double click, and nothing below it is pressed', async () => {
  await userEvent.keyboard('{Escape}');
  const press = vi.fn();
  drawPage(
    <>
      <MenuButton />
      <button type="button" style={{ position: 'fixed', inset: '60px 0 0' }} onClick={press} />
    </>,
  );
  await userEvent.click(page.getByRole('button', { name: '메뉴' }));
  await userEvent.dblClick(page.getByRole('menuitem', { name: '이름 바꾸기' }));
  expect(rename).toHaveBeenCalledOnce();
  expect(press).not.toHaveBeenCalled();
  expect(focused()).toBe('메뉴');
  await userEvent.click(document.body, { position: { x: 300, y: 300 } });
  expect(press).toHaveBeenCalledOnce();
});

it('asks in place of its items, and tells when an action fails', async () => {
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('지우기');
  await userEvent.keyboard('{Enter}');
  expect(menu()?.textContent).toBe('정말 휴지통으로');
  await userEvent.keyboard('{Enter}');
  await expect
    .poll(() => noticeStore.get().map(({ text }) => text))
    .toEqual(['휴지통이 가득 찼어요']);
});

it.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['Tab', () => userEvent.keyboard('{Tab}')],
  ['a press beside it', () => userEvent.click(document.body, { position: { x: 300, y: 300 } })],
  [
    'a right click beside it',
    () => userEvent.click(document.body, { position: { x: 300, y: 300 }, button: 'right' }),
  ],
])('closes on %s', async (_, close) => {
  await close();
  expect(menu()).toBeNull();
  expect(focused()).toBe('메뉴');
});

it('stays inside the window', async () => {
  await userEvent.keyboard('{Escape}');
  const at = { x: innerWidth - 5, y: innerHeight - 5 };
  drawPage(<Menu label="구석" items={items} at={at} onClose={() => undefined} />);
  const { right, bottom, left } = menu()?.getBoundingClientRect() ?? new DOMRect();
  expect(right).toBeLessThan(innerWidth);
  expect(bottom).toBeLessThan(innerHeight);
  expect(left).toBeLessThanOrEqual(innerWidth - 220);
});
