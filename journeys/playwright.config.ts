import { defineConfig } from '@playwright/test';

import { findBrowser } from '../tools/find-browser.mjs';
import { build } from './set-up/build';
import type { Place } from './set-up/journey';

// Where the users are, for the browser and the programs around it.
process.env.TZ = 'Asia/Seoul';

const notJourneys = ['set-up/**', 'playwright.config.ts'];

export default defineConfig<Place>({
  testDir: '.',
  testMatch: '*.ts',
  outputDir: '../test-results',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  reporter: [['list'], ['./set-up/journey-count.ts']],
  timeout: 90_000,
  expect: { timeout: 20_000 },
  use: {
    actionTimeout: 20_000,
    launchOptions: { executablePath: findBrowser() },
    // What a worker keeps would stand between the journeys and the site.
    serviceWorkers: 'block',
  },
  projects: [
    { name: 'browser', use: { place: 'browser' }, testIgnore: [...notJourneys, 'desktop-*.ts'] },
    {
      name: 'desktop',
      use: { place: 'desktop' },
      testIgnore: [...notJourneys, '{start,offline,phone-*,accounts-*,sync-*}.ts'],
    },
  ],
  webServer: {
    command: `node "${build}/hosts/site.js"`,
    env: { PORT: '0', CI: 'true', VESK_DATA: `${build}/site-data` },
    // The address reaches the journeys as the variable VESK_JOURNEY_SITE.
    wait: { stdout: /(?<vesk_journey_site>http:\S+)\/workspace/ },
  },
});
