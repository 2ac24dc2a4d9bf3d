import { expect, test } from './set-up/journey';
import { openVault } from './set-up/workspace';

const file = '.vesk/modes/flow/data.json';

test('what was played is kept and heard again with the keys alone', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('다시 듣기');
  await openVault(page, vesk, folder);
  await page.getByRole('button', { name: 'Flow', exact: true }).press('Enter');
  const stage = page.getByRole('tabpanel', { name: 'Flow' });
  const labButton = stage.getByRole('button', { name: '시험' });
  await labButton.press('Enter');
  const lab = stage.getByRole('dialog', { name: '시험' });
  await expect(lab).toBeFocused();
  await expect(lab.getByText('켜 두고 틀면 4마디마다 한 줄씩 쌓여요')).toBeVisible();
  await lab.getByRole('switch', { name: '연주 기록' }).press('Space');
  await expect(lab.getByText('1개 켜짐')).toBeVisible();

  await stage.getByRole('button', { name: '켜기' }).press('Enter');
  await lab.getByRole('button', { name: /^적게.*초 전$/ }).press('Enter');
  await expect(stage.getByRole('group', { name: '연주' })).toContainText('0:02');
  await lab.getByRole('button', { name: '남기기' }).press('Enter');
  await expect(page.getByText(/^구절을 남겼어요 — 적게/)).toBeVisible();
  const { clips } = JSON.parse((await folder.read(file)) ?? '');
  expect(Object.values(clips)).toMatchObject([
    { v: 1, phrases: 1, name: expect.stringMatching(/^적게/) },
  ]);

  const again = lab.getByRole('button', { name: '다시 듣기', exact: true });
  await again.press('Enter');
  await expect(lab.getByText('다시 치는 중…')).toBeVisible();
  await expect(again).toBeFocused();

  await page.reload();
  await labButton.press('Enter');
  await lab.getByRole('button', { name: /^다시 듣기 — 적게/ }).press('Enter');
  await expect(lab.getByText('다시 치는 중…')).toBeVisible();
  await expect(again).toBeDisabled();
  // It ends by itself.
  await expect(stage.getByRole('button', { name: '끄기' })).toBeVisible();
  await expect(stage.getByRole('button', { name: '켜기' })).toBeVisible();

  await lab.getByRole('button', { name: /^지우기 — 적게/ }).press('Enter');
  await page.getByRole('button', { name: '지우기', exact: true }).press('Enter');
  await expect(lab.getByText('아직 남긴 구절이 없어요')).toBeVisible();
  await labButton.focus();
  await page.keyboard.press('Escape');
  await expect(lab).toBeHidden();
});
