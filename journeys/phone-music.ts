import { expect } from './set-up/journey';
import { swipe, test } from './set-up/phone';
import { runCommand } from './set-up/workspace';

test('a finger places nodes, opens and joins them, and changes nothing else', async ({ phone }) => {
  const { page } = phone;
  await phone.openVault(phone.makeFolder('주머니'));
  await expect(page.getByRole('button', { name: '왼쪽 사이드바' })).toBeVisible();
  await runCommand(page, 'Flow');
  const stage = page.getByRole('tabpanel', { name: 'Flow' });
  const nodes = stage.getByRole('button', { name: /노드 \d+$/ });
  const panel = stage.getByRole('dialog');
  const close = panel.getByRole('button', { name: '닫기' });
  await expect(stage.getByText('빈 곳 두 번 = 노드 놓기')).toBeVisible();

  // Where the panel has its kinds and instruments, once it covers the board.
  for (const [count, y] of [420, 490, 620].entries()) {
    await page.touchscreen.tap(150, y);
    await page.touchscreen.tap(150, y);
    await expect(nodes).toHaveCount(count + 1);
    await close.tap();
    await expect(panel).toHaveCount(0);
    const name = await nodes.last().getAttribute('aria-label');
    await page.touchscreen.tap(150, y);
    await expect(panel).toBeVisible();
    await expect(nodes.last()).toHaveAttribute('aria-label', name ?? '');
    await close.tap();
  }

  await page.touchscreen.tap(150, 420);
  await panel.getByRole('button', { name: '잇기' }).tap();
  await expect(stage.getByText('에서 이을 노드를 누르세요')).toBeVisible();
  await page.touchscreen.tap(150, 620);
  await expect(stage.getByText('에서 이을 노드를 누르세요')).toHaveCount(0);
  // What is taken back is the link, not the last node.
  await stage.getByRole('button', { name: '되돌리기' }).tap();
  await expect(nodes).toHaveCount(3);

  // On the record, a finger scratches. It doesn't draw a pane over the stage.
  await stage.getByRole('button', { name: /^시험/ }).tap();
  await stage.getByRole('switch', { name: /스크래치/ }).tap();
  await stage.getByRole('button', { name: '닫기' }).tap();
  const record = stage.getByRole('slider', { name: '스크래치' });
  const { x = 0, y = 0, width = 0 } = (await record.boundingBox()) ?? {};
  await swipe(page, [x + width / 2, y + 10], [x + width / 2 + 110, y + 20]);
  await record.tap();

  // An open drawer stays below the panes.
  await stage.getByRole('button', { name: '화성', exact: true }).tap();
  await expect(stage.getByRole('heading', { name: '화성' })).toBeVisible();
  await page.getByRole('button', { name: '왼쪽 사이드바' }).tap();
  await page.getByRole('button', { name: '캘린더', exact: true }).tap();
  await expect(page.getByRole('tab', { name: '캘린더' })).toBeVisible();
});
