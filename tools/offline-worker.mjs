import { createHash } from 'node:crypto';

import { classicScript } from './inline-scripts.mjs';

/**
 * Puts the offline worker beside the page, with the list of the files that the page may ask for and a
 * stamp that changes with them.
 * @returns {import('vite').Plugin}
 */
export function offlineWorker() {
  return {
    name: 'vesk-offline-worker',
    applyToEnvironment: ({ name }) => name === 'client',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const names = Object.keys(bundle).filter((name) => name.startsWith('assets/'));
        const files = ['/favicon.svg?v=3', ...names.map((name) => `/${name}`).toSorted()];
        const worker = await classicScript("import '/app/shell/offline/worker'");
        const notices = await classicScript("import '/app/shell/offline/work-notices'");
        const page = bundle['index.html'];
        const stamp = createHash('sha256')
          .update(JSON.stringify([files, worker, notices]))
          .update(page?.type === 'asset' ? page.source : '')
          .digest('hex')
          .slice(0, 12);
        const facts = `const buildStamp="${stamp}",buildFiles=${JSON.stringify(files)};`;
        this.emitFile({ type: 'asset', fileName: 'offline.js', source: facts + worker });
        this.emitFile({ type: 'asset', fileName: 'work-notices.js', source: notices });
      },
    },
  };
}
