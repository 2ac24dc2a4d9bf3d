import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { Page } from '@playwright/test';

import { build } from './set-up/build';
import { startDesktopShell, type DesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

/** Goes to the room of the one servant that there is. */
async function enterRoom(page: Page, shell: DesktopShell) {
  const folder = shell.makeFolder('내 볼트');
  const list = JSON.stringify({ data: { v: [{ id: 'yuna', name: '유나', agentId: 'ollama' }] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', list);
  await openVault(page, shell, folder);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  return page.getByRole('tabpanel', { name: '서번트' });
}

test('no script of the application holds anything of the chess engine', async () => {
  const engineWord = 'uci_command';
  const engine = join(build, 'page/vendor/chess-engine/stockfish.wasm.js');
  expect(await readFile(engine, 'utf8')).toContain(engineWord);
  const assets = join(build, 'page/assets');
  const scripts = (await readdir(assets)).filter((name) => name.endsWith('.js'));
  const texts = await Promise.all(scripts.map((name) => readFile(join(assets, name), 'utf8')));
  expect(scripts.filter((_, at) => texts[at]?.includes(engineWord))).toEqual([]);
});

test('a game of chess begins with an opening, and waits for its engine', async ({ page }) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const stage = await enterRoom(page, shell);
  const licence = await page.request.get(
    new URL('/vendor/chess-engine/Copying.txt', page.url()).href,
  );
  expect(await licence.text()).toContain('GNU GENERAL PUBLIC LICENSE');
  await page.route('**/vendor/chess-engine/**', (route) => route.abort());
  // The user plays White.
  await page.evaluate(() => (Math.random = () => 0.4));

  await stage.getByRole('button', { name: /^액티비티/ }).click();
  await stage.getByRole('button', { name: '오프닝으로' }).click();
  await expect(stage.getByRole('searchbox', { name: '오프닝 찾기' })).toBeFocused();
  await page.keyboard.type('najdorf english');
  await stage
    .getByRole('button', { name: /Najdorf Variation, English Attack/ })
    .first()
    .click();
  await stage.getByRole('button', { name: '유나와 두기' }).click();
  const board = stage.getByRole('region', { name: '유나와 체스' });
  await expect(board.getByRole('list', { name: '수 목록' })).toHaveText(/6\.Be3$/);
  await expect(board.getByRole('alert')).toContainText('체스 엔진을 불러오지 못했어요.');

  await page.unroute('**/vendor/chess-engine/**');
  await stage.getByRole('button', { name: '체스판 접기' }).click();
  await stage.getByRole('button', { name: '체스판 펴기' }).click();
  await expect(board).toContainText('내 차례 · 백');
  await expect(board).toContainText('방금 유나');

  await stage.getByRole('textbox', { name: '유나에게 말하기' }).fill('잘 두네');
  await page.keyboard.press('Enter');
  // Before it answers, the servant thinks about what was said.
  const answered = () => model.asks.find(({ prompt }) => prompt.includes('방금 한 말]\n잘 두네'));
  await expect.poll(() => answered()?.prompt).toContain('[지금 있는 곳]');
  await page.goto('about:blank');
  await shell.close();
  await model.close();
});

test('a won game of chess makes the servants stronger', async ({ page }) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const stage = await enterRoom(page, shell);
  await page.evaluate(() => {
    const played = 'e4 e2e4 e5 e7e5 Bc4 f1c4 Nc6 b8c6 Qh5 d1h5 Nf6 g8f6'.match(/\S+ \S+/g) ?? [];
    const moves = played.map((move, index) => {
      const [san, uci] = move.split(' ');
      return { san, uci, by: index % 2 ? 'servant' : 'user' };
    });
    const game = { kind: 'chess', opponent: 'yuna', opponentName: '유나', user: 'w', moves };
    localStorage.setItem('vesk-activities-v1', JSON.stringify({ 'servant:yuna': game }));
  });
  await page.reload();

  // By keys alone: the board is one stop, and begins with the king's pawn.
  const board = stage.getByRole('region', { name: '유나와 체스' });
  const square = (name: string) => board.getByRole('gridcell', { name });
  await board.locator('[role="gridcell"][tabindex="0"]').focus();
  const walk = async (keys: string) => {
    for (const key of keys.split(' ')) await page.keyboard.press(key);
  };
  await walk('ArrowUp ArrowUp ArrowUp ArrowRight ArrowRight ArrowRight Enter');
  await expect(square('h5 백 퀸')).toHaveAttribute('aria-selected', 'true');
  await walk('ArrowUp ArrowUp ArrowLeft ArrowLeft Enter');
  await expect(board).toContainText('방금 나 Qxf7# · 상대 폰을 잡음 · 외통수');
  await expect(board).toContainText('이겼어요');
  await expect(page.locator(':focus')).toHaveAccessibleName('f7 백 퀸');
  const skill = () => page.evaluate(() => localStorage.getItem('vesk-chess-skill-v1'));
  await expect.poll(skill).toBe('{"strength":8,"games":1}');

  // The talk beside it shows the game where the stage doesn't.
  const games = page.getByRole('region', { name: '유나와 체스' });
  await expect(games).toHaveCount(1);
  await page.getByRole('button', { name: '스크롤', exact: true }).click();
  await expect(board).toBeHidden();
  await expect(games).toContainText('이겼어요');
  await page.goto('about:blank');
  await shell.close();
  await model.close();
});
