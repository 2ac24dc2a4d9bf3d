import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Browser } from '@playwright/test';

import '~/base/desktop-door';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { smallVrm } from '../journeys/set-up/small-vrm';

/** How long scripts take for a frame of a character that speaks, with as much hair as people give theirs. */
export async function measureCharacter(browser: Browser): Promise<Map<string, string>> {
  const models = await mkdtemp(join(tmpdir(), 'vesk-models-'));
  await writeFile(join(models, 'figure.vrm'), smallVrm({ strands: 60 }));
  const shell = await startDesktopShell({ VESK_MODELS: models });
  const context = await browser.newContext();
  const main = await context.newPage();
  await main.goto(shell.address);
  const opened = shell.nextWindow();
  const servant = { id: 'servant_first', name: '아리' };
  await main.evaluate((who) => veskDesktop?.setMascotVisible?.(who, true), servant);

  const page = await context.newPage();
  await page.addInitScript(() => {
    const times: number[] = [];
    Object.assign(globalThis, { times });
    const request = requestAnimationFrame;
    globalThis.requestAnimationFrame = (draw) =>
      request((now) => {
        const start = performance.now();
        draw(now);
        times.push(performance.now() - start);
      });
  });
  await page.goto(await opened);
  await page.locator('canvas:visible').waitFor();
  const line = {
    servant: servant.id,
    name: '아리',
    text: '안녕.',
    speaking: true,
    lipsync: 'fake',
  };
  await main.evaluate(
    (speech) => veskDesktop?.publish?.('servant-speech', { ...speech, at: Date.now() }),
    line,
  );
  await page.waitForTimeout(1_000);
  const times = await page.evaluate(async () => {
    const all: number[] = Reflect.get(globalThis, 'times');
    all.length = 0;
    await new Promise((resolve) => setTimeout(resolve, 5_000));
    // The browser asks more often than the figure is drawn.
    return all.filter((time) => time > 0.1).toSorted((one, other) => one - other);
  });
  await context.close();
  await shell.close();
  await rm(models, { recursive: true });
  const at = (share: number) => (times[Math.floor(times.length * share)] ?? 0).toFixed(1);
  return new Map([
    ['a frame of a character, scripts alone', `${at(0.5)} ms (95 %: ${at(0.95)} ms)`],
  ]);
}
