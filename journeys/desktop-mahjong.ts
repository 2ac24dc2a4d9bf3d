import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { openVault } from './set-up/workspace';

test('a whole game of mahjong is played by keys alone', async ({ browser }) => {
  test.slow();
  const shell = await startDesktopShell();
  // With a clock of its own, so that nobody waits for the servants to think.
  const page = await browser.newPage({ locale: 'ko-KR', reducedMotion: 'reduce' });
  const folder = shell.makeFolder('내 볼트');
  const servants = ['유나', '아리'].map((name) => ({ id: name, name, agentId: 'ollama' }));
  const list = JSON.stringify({ data: { v: servants } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', list);
  await openVault(page, shell, folder);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: '서번트' });
  await stage.getByRole('button', { name: /^액티비티/ }).press('Enter');
  await stage.getByRole('button', { name: '리치마작', exact: true }).press('Enter');
  await expect(stage).toContainText('나 · 유나 · 아리 · 도우미 하나 — 동풍전');
  await page.clock.install();
  await stage.getByRole('button', { name: '탁에 앉기' }).press('Enter');

  const table = stage.getByRole('region', { name: '리치마작' });
  const hand = table.getByRole('group', { name: '내 손패' });
  const focused = page.locator(':focus');
  await expect(hand.locator('[tabindex="0"]')).toBeFocused();
  const threeTurns = 2_200;
  for (;;) {
    await page.clock.runFor(threeTurns);
    // Whatever was pressed is gone by now: the focus is on the hand, or on the result's button.
    const name = await focused.textContent();
    if (name === '한 판 더') break;
    if (await table.getByText('울까요?').isVisible()) {
      await table.getByRole('button', { name: '넘기기' }).press('Enter');
    } else {
      // The tile that was just drawn, or the next hand.
      if (name !== '다음 국') await page.keyboard.press('End');
      await page.keyboard.press('Enter');
    }
  }

  const ranks = await table
    .getByRole('dialog', { name: '국 결과' })
    .getByRole('listitem')
    .allTextContents();
  expect(ranks.filter((rank) => /^[1-4]등 /.test(rank))).toHaveLength(4);
  await page.clock.runFor(1_000);
  const skill = await page.evaluate(() => localStorage.getItem('vesk-mahjong-skill-v1'));
  expect(skill).toContain('"games":1');
  await table.getByRole('button', { name: '닫기', exact: true }).press('Enter');
  await expect(focused).toHaveAccessibleName(/^액티비티/);
  await page.close();
  await shell.close();
});
