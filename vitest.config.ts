import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';

import { findBrowser } from './tools/find-browser.mjs';

/** They play whole browsers and shells, and would leave their ends to the tests that came after them. */
const apart = ['app/{vault,sync}/storm/**/*.test.ts', 'hosts/**/*.test.ts'];

/** `thing.test.ts` runs in Node, `thing.browser.test.ts` in a page with the browser's real storage. */
export default defineConfig({
  plugins: [react()],
  resolve: { tsconfigPaths: true },
  test: {
    reporters: ['default', './tools/unit-test-count.ts'],
    setupFiles: './tools/unit-test-patience.ts',
    testTimeout: 15_000,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{app,hosts,tools}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*', ...apart],
          pool: 'threads',
          isolate: false,
        },
      },
      {
        extends: true,
        test: { name: 'apart', include: apart, pool: 'threads', isolate: true },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['app/**/*.browser.test.{ts,tsx}'],
          // A page of its own for each file: style sheets that one brings would dress the others, too.
          isolate: true,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
