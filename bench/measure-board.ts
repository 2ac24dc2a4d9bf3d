import type { Browser } from '@playwright/test';

import { openPage, pickFolder } from './watched-page';

declare global {
  /** How long each frame's drawing held up the page, in ms. */
  var frameTimes: number[];
}

const playing = 8_000;

/** What it takes to draw a full board while it plays. */
export async function measureBoard(
  browser: Browser,
  address: string,
): Promise<Map<string, string>> {
  const page = await openPage(browser, address, [['Inbox.md', 'short\n']]);
  await page.addInitScript(watchFrames);
  await page.reload();
  await pickFolder(page);
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  const piece = { name: 'full.json', mimeType: 'application/json', buffer: fullBoard() };
  await page.getByLabel('구성 파일').setInputFiles(piece);
  await page.getByRole('button', { name: /노드 24$/ }).waitFor({ state: 'attached' });
  const play = page.getByRole('button', { name: '켜기', exact: true });
  if (await play.isVisible()) await play.click();
  await page.waitForTimeout(2_000);
  await page.evaluate(() => void (frameTimes = []));
  await page.waitForTimeout(playing);
  const times = (await page.evaluate(() => frameTimes)).toSorted((a, b) => a - b);
  await page.context().close();
  const at = (share: number) => `${(times[Math.floor(times.length * share)] ?? 0).toFixed(2)} ms`;
  return new Map([['a frame of 24 nodes, median and 95 %', `${at(0.5)}, ${at(0.95)}`]]);
}

/** Sixteen nodes, each wired to one of six devices, and two modulators, as a file that Flow exported. */
function fullBoard(): Buffer {
  const parts = ['filter', 'echo', 'room', 'string', 'ring', 'crush', 'lfo', 'rand'];
  const insts = ['piano', 'ep', 'mallet', 'flute'];
  const nodes = Array.from({ length: 24 }, (_, place) => ({
    id: place + 1,
    x: 0.08 + 0.168 * (place % 6),
    y: 0.12 + 0.25 * Math.floor(place / 6),
    inst: insts[place % insts.length],
    len: 16,
    pat: 0b1001_0010_0101_0001,
    div: 16,
    vol: 0.5,
    fx: 'reverb',
    ...(place >= 16 && { part: parts[place - 16], inst: 'glitch' }),
  }));
  const feeds = Array.from({ length: 16 }, (_, place) => ({
    a: place + 1,
    b: 17 + (place % 6),
    type: 'feed',
  }));
  const mods = [
    { a: 23, b: 1, type: 'mod' },
    { a: 24, b: 17, type: 'mod' },
  ];
  return Buffer.from(
    JSON.stringify({ seed: 'abc123', bpm: 100, nodes, links: [...feeds, ...mods] }),
  );
}

/** Runs in the page, before anything else. */
function watchFrames(): void {
  globalThis.frameTimes = [];
  const request = globalThis.requestAnimationFrame.bind(globalThis);
  globalThis.requestAnimationFrame = (draw) =>
    request((time) => {
      const begun = performance.now();
      draw(time);
      frameTimes.push(performance.now() - begun);
    });
}
