import { join, resolve } from 'node:path';

import { build } from 'vite';

/** Builds what the application is measured against, to stand beside it under /bare/. */
export async function buildBarePage(page: string): Promise<void> {
  await build({
    configFile: false,
    root: resolve('bench/bare-page'),
    base: '/bare/',
    logLevel: 'warn',
    build: { outDir: join(page, 'bare'), emptyOutDir: true, target: 'esnext' },
  });
}
