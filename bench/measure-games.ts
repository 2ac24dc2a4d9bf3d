import { join, resolve } from 'node:path';

import type { Browser, Page } from '@playwright/test';
import { build } from 'vite';

/** What the built module holds: what there is to try, by name. */
interface GameTrials {
  readonly strengthTrials: Trials;
  readonly speedTrials: Trials;
}
type Trials = Readonly<Partial<Record<string, () => string | Promise<string>>>>;
type Kind = keyof GameTrials;

const script = '/game-trials/game-trials.js';

/**
 * How well the servants play (`strengthTrials`, which takes minutes), or what their games cost a page.
 * The trials are built by themselves, and run on pages of the application's site.
 */
export async function measureGames(
  browser: Browser,
  address: string,
  folder: string,
  kind: Kind,
): Promise<Map<string, string>> {
  await build({
    configFile: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: join(folder, 'game-trials'),
      copyPublicDir: false,
      lib: {
        entry: resolve('app/guild/games/trials/game-trials.ts'),
        formats: ['es'],
        fileName: 'game-trials',
      },
    },
  });
  // Games may be played side by side; times are taken one by one.
  const pages = await Promise.all(
    Array.from({ length: kind === 'strengthTrials' ? 4 : 1 }, () => browser.newPage()),
  );
  for (const page of pages) await page.goto(`${address}/ko`);
  const names = (await pages[0]?.evaluate(trialNames, [script, kind] as const)) ?? [];
  const figures = new Map(names.map((name) => [name, '']));
  const left = [...names];
  const runOn = async (page: Page) => {
    for (let name = left.shift(); name !== undefined; name = left.shift()) {
      figures.set(name, await page.evaluate(runTrial, [script, kind, name] as const));
    }
    await page.close();
  };
  await Promise.all(pages.map(runOn));
  return figures;
}

/** Both run in a page. */
async function trialNames([path, kind]: readonly [string, Kind]): Promise<readonly string[]> {
  const trials: GameTrials = await import(path);
  return Object.keys(trials[kind]);
}

async function runTrial([path, kind, name]: readonly [string, Kind, string]): Promise<string> {
  const trials: GameTrials = await import(path);
  return trials[kind][name]?.() ?? '';
}
