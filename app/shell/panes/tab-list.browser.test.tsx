import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startDocuments } from '~/vault/documents/documents';
import { showFileList } from '~/vault/files/file-list';
import { beginSession, endSession } from '~/vault/session';
import { focusedGroup } from '~/workspace/tabs/tab-layout';
import { activateTab, currentLayout, openTab, tabLayoutStore } from '~/workspace/tabs/tabs';

import { closeActiveTab } from './tab-actions';
import { TabColumns } from './tab-columns';

let vault: MemoryVault;
let stopDocuments: () => void;

beforeEach(async () => {
  await page.viewport(1000, 700);
  stopDocuments = startDocuments();
  const names = ['하나', '둘', '셋', '넷'];
  vault = makeMemoryVault({ files: Object.fromEntries(names.map((name) => [`${name}.md`, name])) });
  showFileList(beginSession(vault), await vault.list());
  for (const name of names) openTab(`${name}.md`, undefined, { newTab: true });
  drawPage(
    <div style={{ display: 'flex', width: 600, height: 400 }}>
      <TabColumns views={[]} />
    </div>,
  );
});

afterEach(async () => {
  await page.viewport(414, 896);
  clearPage();
  stopDocuments();
  endSession();
  tabLayoutStore.set({ byVault: {} });
});

const tab = (name: string) => page.getByRole('tab', { name, exact: true });
const group = () => focusedGroup(currentLayout());

test('the strip is used with the keyboard, and no key reaches the scroll that shows next', async () => {
  await expect.element(page.getByRole('textbox', { name: '넷' })).toHaveFocus();
  tab('넷').element().focus();
  await userEvent.keyboard('{Home}{ArrowLeft}{ArrowLeft}');
  await expect.element(tab('셋')).toHaveFocus();
  expect(group().active).toBe('넷.md');

  await userEvent.keyboard('{End}{Delete}');
  await expect.element(page.getByRole('textbox', { name: '셋' })).toBeVisible();
  await userEvent.keyboard('{Delete}');
  await expect.element(page.getByRole('textbox', { name: '둘' })).toHaveTextContent('둘');
  expect(group()).toMatchObject({ open: ['하나.md', '둘.md'], active: '둘.md' });
  expect(vault.text('셋.md')).toBe('셋');

  await userEvent.keyboard('{Home}{Enter}');
  await expect.element(page.getByRole('textbox', { name: '하나' })).toHaveFocus();
});

test('a tab’s menu splits its pane, and the handle between them moves with the arrow keys', async () => {
  await tab('둘').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '오른쪽으로 나누기' }).click();
  await expect.element(page.getByRole('textbox', { name: '둘' })).toHaveFocus();
  page.getByRole('separator', { name: '칸 너비' }).element().focus();
  await userEvent.keyboard('{ArrowRight}');
  const [left = 0, right = 0] = currentLayout().cols.map((column) => column.size);
  expect(left).toBeGreaterThan(right);
});

test('what the keys of the workspace mean is the pane in which they are pressed', async () => {
  const first = group().id;
  await tab('둘').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '오른쪽으로 나누기' }).click();
  await expect.element(page.getByRole('textbox', { name: '둘' })).toHaveFocus();
  expect(group().id).not.toBe(first);
  tab('하나').element().focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(group().id).toBe(first);
});

test('a pane that closes leaves the focus to the text of the next one, and the last tab to the home', async () => {
  await tab('넷').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '오른쪽으로 나누기' }).click();
  await expect.element(page.getByRole('textbox', { name: '넷' }).nth(1)).toHaveFocus();
  closeActiveTab();
  await expect.element(page.getByRole('textbox', { name: '넷' })).toHaveFocus();
  while (closeActiveTab());
  await expect.element(page.getByRole('button', { name: '새 스크롤' }).nth(1)).toHaveFocus();
});

test('the focus goes along to what is shown in another pane', async () => {
  const left = group().id;
  await tab('넷').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '오른쪽으로 나누기' }).click();
  await expect.element(page.getByRole('textbox', { name: '넷' }).nth(1)).toHaveFocus();
  const right = group().id;
  activateTab('둘.md', left);
  // Neither while it opens nor afterwards does the scroll that was left hear a key.
  await userEvent.keyboard('.');
  await expect.element(page.getByRole('textbox', { name: '둘' })).toHaveFocus();
  activateTab('넷.md', right);
  await expect.element(page.getByRole('textbox', { name: '넷' })).toHaveFocus();
  await expect.element(page.getByRole('textbox', { name: '넷' })).toHaveTextContent(/^넷$/);
});
