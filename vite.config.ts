import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

import { buildRecord } from './tools/build-record.mjs';
import { inlineScripts } from './tools/inline-scripts.mjs';
import { landingPages } from './tools/landing-pages.mjs';
import { offlineWorker } from './tools/offline-worker.mjs';
import { siteTags } from './tools/site-tags.mjs';

/** Builds the page into `build/page` and the programs around it, for plain Node, into `build/hosts`. */
export default defineConfig({
  plugins: [react(), buildRecord(), inlineScripts(), siteTags(), landingPages(), offlineWorker()],
  resolve: {
    tsconfigPaths: true,
    // Plug-ins get the editor kit's own modules, which only work together when each exists once.
    dedupe: ['@codemirror/state', '@codemirror/view', '@codemirror/language', '@lezer/common'],
  },
  // Browser storage belongs to the port: rather none than another one.
  server: { strictPort: true },
  builder: {},
  environments: {
    client: {
      build: {
        outDir: 'build/page',
        rolldownOptions: {
          output: {
            codeSplitting: {
              groups: [
                { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
                {
                  name: 'editor-kit',
                  test: /node_modules[\\/](@codemirror|@lezer|@marijn|style-mod|w3c-keyname|crelt)[\\/]/,
                },
                // All that the first screen needs comes in one piece, which packs better than many.
                { name: 'application', tags: ['$initial'] },
              ],
            },
          },
        },
      },
    },
    hosts: {
      consumer: 'server',
      build: {
        outDir: 'build/hosts',
        copyPublicDir: false,
        rolldownOptions: {
          input: {
            site: 'hosts/site/main.ts',
            desktop: 'hosts/desktop/main.ts',
            bench: 'bench/main.ts',
          },
        },
      },
    },
  },
});
