import type { Locator, Page } from '@playwright/test';

import { expect, test } from './set-up/journey';
import { openVault } from './set-up/workspace';

test('a node is shaped in its panel, wired to a filter, and the wire comes back', async ({
  page,
  vesk,
}) => {
  await openVault(page, vesk, vesk.makeFolder('장치'));
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: 'Flow' });
  await stage.getByRole('button', { name: '빈 곳 — 노드 놓기' }).press('Enter');

  // The focus is in the panel; the arrow keys choose.
  const panel = stage.getByRole('dialog');
  await expect(panel).toBeFocused();
  const instruments = panel.getByRole('radiogroup', { name: '악기' });
  await instruments.getByRole('radio', { name: '피아노', exact: true }).click();
  await page.keyboard.press('ArrowRight');
  await expect(instruments.getByRole('radio', { name: '전자 피아노', exact: true })).toBeFocused();
  await panel.getByRole('radio', { name: '멜로디' }).press('Space');
  await expect(panel.getByRole('heading', { name: '멜로디 / 전자 피아노' })).toBeVisible();
  await page.keyboard.press('Control+z');
  await expect(panel.getByRole('heading', { name: /^전자 피아노/ })).toBeVisible();
  await panel.getByRole('button', { name: '닫기' }).click();

  await stage.getByRole('button', { name: /^효과/ }).click();
  await panel.getByRole('button', { name: '필터', exact: true }).click();
  const node = stage.getByRole('button', { name: /노드 1$/ });
  const [x, y] = await middleOf(node);
  await page.mouse.click(x - 160, y + 60);
  await expect(panel).toContainText('아직 꽂힌 선이 없다');

  await node.press('Enter');
  await panel.getByRole('button', { name: '잇기' }).press('Enter');
  const filter = stage.getByRole('button', { name: /^필터, 노드 2$/ });
  await filter.press('Enter');
  await filter.press('Enter');
  await expect(panel).toContainText('꽂힌 선 1');
  await page.keyboard.press('Escape');
  await expect(panel).toHaveCount(0);

  const hint = stage.getByText('누르면 선 뽑기');
  // Without its panel the board slides back first.
  const findWire = () =>
    expect(async () => {
      await pointBetween(page, node, filter);
      await expect(hint).toBeVisible({ timeout: 200 });
    }).toPass();
  await findWire();
  await page.mouse.down();
  await page.mouse.up();
  await pointBetween(page, node, filter);
  await expect(hint).toHaveCount(0);
  await page.keyboard.press('Control+z');
  await findWire();
});

async function middleOf(place: Locator): Promise<readonly [x: number, y: number]> {
  const { x, y, width, height } = (await place.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  };
  return [x + width / 2, y + height / 2];
}

/** Where the wire between two nodes has its sign. */
async function pointBetween(page: Page, one: Locator, other: Locator): Promise<void> {
  const [a, b] = [await middleOf(one), await middleOf(other)];
  await page.mouse.move((a[0] + b[0]) / 2, (a[1] + b[1]) / 2 + 30);
  await page.mouse.move((a[0] + b[0]) / 2, (a[1] + b[1]) / 2);
}
