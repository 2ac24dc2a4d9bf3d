import type { Locator, Page } from '@playwright/test';

import type { Folder } from './folders';
import { expect, type Vesk } from './journey';

/** Opens the application and lets the user pick the folder as their vault. */
export async function openVault(page: Page, vesk: Vesk, folder: Folder): Promise<void> {
  await page.goto(vesk.address);
  await pickVault(page, folder);
}

/** Lets the user pick a folder on the screen that is shown while no vault is open. */
export async function pickVault(page: Page, folder: Folder): Promise<void> {
  await folder.choose();
  await page.getByRole('button', { name: '폴더 열기' }).click();
  await expect(page.getByRole('tree', { name: '폴더' })).toBeVisible();
}

/** A file or folder in the list at the left. */
export const treeItem = (page: Page, name: string) =>
  page
    .getByRole('tree', { name: '폴더' })
    .getByRole('treeitem')
    .filter({ has: page.getByText(name, { exact: true }) });

/** The text of the scroll in the pane that the user works in. */
export const editor = (page: Page) => page.locator('[data-current] .cm-content');

/** Opens a scroll that lies in the vault's root, ready to write at its beginning. */
export async function openScroll(page: Page, name: string): Promise<void> {
  await treeItem(page, name).click();
  await expect(page.getByRole('tabpanel', { name })).toBeVisible();
  await expect(editor(page)).toBeFocused();
}

/** Runs a command by its name, as the palette offers it. */
export async function runCommand(page: Page, name: string): Promise<void> {
  await page.keyboard.press('Control+k');
  await page.keyboard.type(name);
  await page.getByRole('option', { name }).click();
}

/** Tells the field that has the focus what it hears when another window comes to the front, and then this one again. */
export async function seeOtherWindow(field: Locator): Promise<void> {
  await field.dispatchEvent('focusout');
  await field.dispatchEvent('focusin');
}
