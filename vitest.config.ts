import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';

import { findBrowser } from './tools/find-browser.mjs';
import { kitLineEnds } from './tools/kit-line-ends.mjs';
import { namedMedia } from './tools/named-media.mjs';

// Where the users are: a day that is told in UTC is yesterday's there until nine in the morning.
process.env.TZ = 'Asia/Seoul';

/** `thing.test.ts` runs in Node, `thing.browser.test.ts` in a page with the browser's real storage. */
export default defineConfig({
  plugins: [react(), namedMedia(), kitLineEnds()],
  resolve: { tsconfigPaths: true },
  test: {
    reporters: ['default', './tools/unit-test-count.ts'],
    setupFiles: './tools/unit-test-patience.ts',
    testTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{app,hosts,tools}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*'],
          pool: 'threads',
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['app/**/*.browser.test.{ts,tsx}'],
          // An array joins what stands above, a text would replace it.
          setupFiles: ['./tools/fresh-page.ts'],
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
