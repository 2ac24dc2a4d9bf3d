import type { Page } from '@playwright/test';

import { expect, test } from './set-up/journey';
import { openVault } from './set-up/workspace';

const stage = (page: Page) => page.getByRole('tabpanel', { name: 'Flow' });

/** Opens a drawer of the rail by keyboard. */
async function openDrawer(page: Page, name: string) {
  const bead = stage(page).getByRole('navigation', { name: '조작' }).getByRole('button', { name });
  await bead.press('Enter');
  const drawer = page.getByRole('dialog', { name });
  await expect(drawer).toBeFocused();
  return { bead, drawer };
}

test('a song is shaped by keyboard while it plays', async ({ page, vesk }) => {
  await openVault(page, vesk, vesk.makeFolder('작곡'));
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  await stage(page).getByRole('button', { name: '켜기' }).press('Enter');

  const harmony = await openDrawer(page, '화성');
  const { drawer } = harmony;
  await drawer.getByRole('radio', { name: 'A', exact: true }).press('Enter');
  await drawer.getByRole('radio', { name: 'Dorian' }).press('Enter');
  await expect(drawer).toContainText('지금 A Dorian');
  // Each bar has a button with its number and its chord; the one that sounds is marked.
  await expect(drawer.locator('[aria-current="true"]')).toContainText(/^\d/);
  const second = drawer.getByRole('button', { name: /^2/ });
  await second.press('Enter');
  const other = drawer.getByRole('group', { name: '다른 자리' }).getByRole('button').last();
  const chord = await other.innerText();
  await other.press('Enter');
  await expect(second).toContainText(chord);
  await expect(drawer).toContainText('직접 고른 진행을 반복');
  await page.keyboard.press('Escape');
  await expect(drawer).toBeHidden();
  await expect(harmony.bead).toBeFocused();
  await expect(stage(page).getByRole('group', { name: '연주' })).toContainText('A Dorian');

  const rhythm = await openDrawer(page, '리듬');
  await rhythm.drawer.getByRole('slider', { name: '빠르기' }).press('End');
  await rhythm.drawer.getByRole('radio', { name: '3/4' }).press('Enter');
  await expect(rhythm.bead).toContainText('♩200');
  await expect(rhythm.drawer).toContainText('♩200, 3/4');
});

test('an effect is taken in hand and laid on nodes, a device on the board', async ({
  page,
  vesk,
}) => {
  await openVault(page, vesk, vesk.makeFolder('효과'));
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  const field = stage(page).getByRole('button', { name: '빈 곳 — 노드 놓기' });
  await field.press('Enter');
  const nodes = stage(page).getByRole('button', { name: /노드 \d+$/ });
  await expect(nodes).toHaveCount(1);

  const { bead, drawer } = await openDrawer(page, '효과');
  await drawer.getByRole('button', { name: '쉬머' }).press('Enter');
  await expect(drawer).toBeHidden();
  await expect(bead).toContainText('쉬머');
  await nodes.press('Enter');
  await page.keyboard.press('Escape');
  await expect(bead).toContainText('고르기');

  await openDrawer(page, '효과');
  await drawer.getByRole('button', { name: '종 울림' }).press('Enter');
  await field.press('Enter');
  await expect(nodes).toHaveCount(2);
  await expect(bead).toContainText('고르기');
  await stage(page).getByRole('button', { name: '되돌리기' }).click();
  await expect(nodes).toHaveCount(1);
});
