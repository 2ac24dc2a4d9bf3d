import { startDesktopShell } from './set-up/desktop-shell';
import type { Folder } from './set-up/folders';
import { expect, test } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault, runCommand } from './set-up/workspace';

const memoryPath = '.vesk/data/servant-memory.json';
const cat = '사용자는 고양이 나비를 키운다';
const work = '사용자는 여기서 일만 한다';
const proposed = {
  facts: [
    { kind: 'person', text: cat, quote: '고양이 나비를 키워' },
    { kind: 'person', text: '사용자는 강아지 초코를 키운다', quote: '강아지 초코도 있어' },
    { kind: 'fact', text: work, quote: '여기서는 일만 하려고 해' },
  ],
};

async function addServant(folder: Folder): Promise<void> {
  const servant = { id: 'ari', name: '아리', agentId: 'ollama', personality: '다정하다.' };
  const servants = JSON.stringify({ data: { v: [servant] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', servants);
}

test('a servant remembers what it was told in the same vault, and nothing else', async ({
  browser,
}) => {
  const model = await startScriptedModel();
  model.answer('[지킬 것]', '[기분:happy] 귀엽겠다!');
  model.answer('[적는 법]', JSON.stringify(proposed));
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const [home, office] = [shell.makeFolder('집'), shell.makeFolder('회사')];
  for (const folder of [home, office]) await addServant(folder);
  // Of its own: a clock once installed stays.
  const context = await browser.newContext({ locale: 'ko-KR', reducedMotion: 'reduce' });
  const page = await context.newPage();
  await page.clock.install();
  await openVault(page, shell, home);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const room = page.getByRole('tabpanel', { name: '서번트' });
  const say = async (text: string, answer: string) => {
    await room.getByRole('textbox', { name: '아리에게 말하기' }).fill(text);
    await page.keyboard.press('Enter');
    await expect(room.getByText(answer).last()).toBeVisible();
    await expect(room.getByRole('button', { name: '보내기' })).toBeVisible();
  };

  await say('나는 고양이 나비를 키워', '귀엽겠다!');
  await page.clock.runFor(60_000);
  await expect(room.getByText('기억했어요')).toBeVisible();
  await expect.poll(() => home.read(memoryPath)).toContain(cat);
  expect(await home.read(memoryPath)).not.toContain('초코');

  // It may ask for its memories itself.
  model.answer('[지킬 것]', ({ prompt }) =>
    prompt.includes(cat) ? '나비잖아!' : '[떠올리기: 고양이 이름]',
  );
  await say('걔는 오늘도 잔다', '나비잖아!');

  // Another vault is opened before this was read.
  model.answer('[지킬 것]', '그렇구나.');
  await say('나는 고양이 나비를 키워서 좋아', '그렇구나.');
  await runCommand(page, '볼트 바꾸기');
  await office.choose();
  await page.getByRole('button', { name: '폴더 열기' }).click();
  await expect(page.getByRole('banner')).toContainText('회사');
  await page.getByRole('button', { name: '아리 로컬 모델' }).first().click();
  await page.clock.runFor(60_000);
  expect(await office.read(memoryPath)).toBeUndefined();
  model.answer('[지킬 것]', '알겠어.');
  await say('여기서는 일만 하려고 해', '알겠어.');
  await page.clock.runFor(60_000);
  await expect.poll(() => office.read(memoryPath)).toContain(work);
  expect(await office.read(memoryPath)).not.toContain(cat);

  await context.close();
  await shell.close();
  await model.close();
});
