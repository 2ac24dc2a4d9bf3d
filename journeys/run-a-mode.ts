import type { Page } from '@playwright/test';

import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, pickVault, runCommand } from './set-up/workspace';

const clock = (time: string) => `
  export default ({ lib, commands, views, statusBar, editor, vault }) => {
    const { EditorView } = lib.codemirror.view;
    commands.add({ name: '시계 보기', run: () => views.open('face') });
    views.add({ id: 'face', name: '벽시계', render: (element) => element.append('지금 ${time}') });
    statusBar.add({ render: (element) => element.append('${time}') });
    editor.add(EditorView.contentAttributes.of({ 'data-time': '${time}' }));
    return () => vault.write('시계.md', '멈춤 ${time}');
  }`;

/** Has plug-ins run on this device, and leaves the settings open. */
async function switchModesOn(page: Page): Promise<void> {
  await page.getByRole('button', { name: '설정', exact: true }).click();
  await page.getByRole('navigation', { name: '설정 쪽' }).getByText('모드').click();
  await page.getByRole('switch', { name: '이 기기에서 모드 실행' }).click();
}

test('a plug-in runs once the user agrees, follows its files, and stays in its vault', async ({
  page,
  vesk,
}) => {
  const home = vesk.makeFolder('집');
  const work = vesk.makeFolder('일터');
  const script = '.vesk/modes/시계/main.js';
  await home.write('Inbox.md', '집안일\n');
  await home.write('.vesk/modes/시계/manifest.json', '{"name": "벽시계"}');
  await home.write(script, clock('12:00'));
  await work.write('Inbox.md', '업무\n');
  const status = page.getByRole('contentinfo', { name: '상태' });

  await openVault(page, vesk, home);
  await openScroll(page, 'Inbox');
  await switchModesOn(page);
  await page.getByRole('switch', { name: '벽시계' }).click();
  await page.getByRole('button', { name: '돌리기' }).click();
  await expect(status).toContainText('12:00');
  await expect(editor(page)).toHaveAttribute('data-time', '12:00');

  await home.write(script, clock('13:00'));
  await page.getByRole('button', { name: '다시 읽기' }).click();
  await expect(status).toContainText('13:00');
  await page.keyboard.press('Escape');
  await runCommand(page, '시계 보기');
  await expect(page.getByRole('tabpanel', { name: '벽시계' })).toHaveText('지금 13:00');
  await page.reload();
  await expect(page.getByRole('tabpanel', { name: '벽시계' })).toHaveText('지금 13:00');

  await runCommand(page, '볼트 바꾸기');
  await pickVault(page, work);
  await openScroll(page, 'Inbox');
  await expect(editor(page)).not.toHaveAttribute('data-time');
  await expect(status).not.toContainText('13:00');
  expect(await home.read('시계.md')).toBe('멈춤 13:00');
  expect(await work.read('시계.md')).toBeUndefined();
});

/** Writes a line on top every 0.4 s, above a text that it read 300 ms before. */
const ticker = `
  export default ({ vault, onUnload }) => {
    let isOver = false;
    const wait = (time) => new Promise((resolve) => setTimeout(resolve, time));
    const tick = async (count) => {
      const text = await vault.read('일기.md');
      await wait(300);
      await vault.write('일기.md', '째깍 ' + count + '\\n' + text);
      await wait(100);
      if (!isOver) void tick(count + 1);
    };
    void tick(1);
    onUnload(() => (isOver = true));
  }`;

test('what is typed while a plug-in writes in the same scroll stays there', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('집');
  await folder.write('일기.md', '오늘\n');
  await folder.write('.vesk/modes/초침/manifest.json', '{}');
  await folder.write('.vesk/modes/초침/main.js', ticker);
  await folder.write('.vesk/modes.json', '{"enabled": ["초침"]}');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');
  await switchModesOn(page);
  await page.getByRole('button', { name: '돌리기' }).click();
  await page.keyboard.press('Escape');
  await expect(editor(page)).toContainText('째깍 1');

  await editor(page).press('Control+End');
  const words = Array.from({ length: 20 }, (_, index) => `낱말${index}`);
  for (const word of words) await page.keyboard.type(`${word} `, { delay: 25 });
  // The plug-in goes on writing, and a file that is being written can't be read for a moment.
  let text = '';
  const wordsNow = async () => {
    text = (await folder.read('일기.md')) ?? '';
    return text.match(/낱말\d+/g);
  };
  await expect.poll(wordsNow).toEqual(words);
  const lines = text.trim().split('\n');
  expect(lines.length).toBeGreaterThan(5);
  expect(lines).toEqual([...new Set(lines)]);
});

test('a plug-in over which Vesk hangs doesn’t keep the vault shut', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('집');
  await folder.write('일기.md', '오늘\n');
  await folder.write('.vesk/modes/맴돌이/manifest.json', '{}');
  await folder.write('.vesk/modes/맴돌이/main.js', 'export default () => { for (;;); }');
  await folder.write('.vesk/modes.json', '{"enabled": ["맴돌이"]}');
  await openVault(page, vesk, folder);
  await page.goto('about:blank');
  const hanging = await page.context().newPage();
  await hanging.goto(vesk.address);
  await switchModesOn(hanging);
  // Nobody answers before the switch is saved, a moment after it was pressed.
  await hanging.waitForFunction(() =>
    Object.values(localStorage).some((saved) => String(saved).includes('"modes":true')),
  );
  await hanging.getByRole('button', { name: '돌리기' }).click();
  const answers = () =>
    Promise.race([
      hanging.evaluate(() => true).catch(() => false),
      new Promise((resolve) => setTimeout(resolve, 2_000, false)),
    ]);
  await expect.poll(answers).toBe(false);
  await hanging.close();

  await page.goto(vesk.address);
  await expect(page.getByText('지난번에 켜다가 Vesk가 멈춘 모드: “맴돌이”')).toBeVisible();
  await page.getByRole('button', { name: '쉬게 두기' }).click();
  await openScroll(page, '일기');
  await page.reload();
  await expect(editor(page)).toBeVisible();
  await expect(page.getByRole('dialog')).toHaveCount(0);
});
