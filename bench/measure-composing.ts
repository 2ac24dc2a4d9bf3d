import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build } from 'vite';

/** What the built module holds. */
interface ComposingModule {
  readonly composingTimes: () => number[];
}

/** How long it takes to compose all that a band plays over one progression. */
export async function measureComposing(folder: string): Promise<Map<string, string>> {
  const outDir = join(folder, 'flow-composing');
  await build({
    configFile: false,
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    build: {
      outDir,
      copyPublicDir: false,
      lib: {
        entry: resolve('app/flow/composing/composing-times.ts'),
        formats: ['es'],
        fileName: 'composing-times',
      },
    },
  });
  const built = pathToFileURL(join(outDir, 'composing-times.js')).href;
  const { composingTimes }: ComposingModule = await import(built);
  const times = composingTimes();
  const mean = times.reduce((sum, time) => sum + time, 0) / times.length;
  const figure = `${mean.toFixed(1)} ms, at worst ${Math.max(...times).toFixed(0)} ms`;
  return new Map([['composing for a band', figure]]);
}
