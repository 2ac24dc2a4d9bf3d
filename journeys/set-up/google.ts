import { createServer } from 'node:http';

import type { BrowserContext, Page } from '@playwright/test';

import { listen } from '../../hosts/site/loopback';
import { test as base } from './account-site';

interface Google {
  /** What the site is told of it. */
  readonly settings: Readonly<Record<string, string>>;
  /** Lets the browser find it where the real one is. */
  showIn(context: BrowserContext): Promise<void>;
  close(): void;
}

const email = 'haru@deungdae.kr';

/** Stands where Google stands: its page in the browser, and what the site asks it. One person signs in there. */
async function startGoogle(): Promise<Google> {
  const google = createServer((request, response) => {
    const site = `http://${request.headers.host}`;
    const claims = { iss: site, aud: 'client', exp: Date.now() / 1000 + 60, sub: '1', email };
    const id_token = `.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.`;
    const authorization_endpoint = 'https://accounts.google.com/sign-in';
    const answer = {
      issuer: site,
      authorization_endpoint,
      token_endpoint: `${site}/token`,
      id_token,
    };
    response.end(JSON.stringify(answer));
  });
  const port = await listen(google, 0, '127.0.0.1');
  return {
    settings: { VESK_GOOGLE: 'client:secret', VESK_GOOGLE_SITE: `http://127.0.0.1:${port}` },
    async showIn(context) {
      await context.route('https://accounts.google.com/**', (route) => {
        const { searchParams: asked } = new URL(route.request().url());
        const back = `${asked.get('redirect_uri')}?code=1&state=${asked.get('state')}`;
        const body = `<a href="${back}">${email}</a>`;
        return route.fulfill({ contentType: 'text/html', body });
      });
    },
    close() {
      google.closeAllConnections();
      google.close();
    },
  };
}

/** Journeys on a site where people sign in with Google. */
export const test = base.extend<{ readonly google: Google }>({
  // oxlint-disable-next-line no-empty-pattern -- playwright reads from it that nothing is needed
  google: async ({}, lend) => {
    const google = await startGoogle();
    await lend(google);
    google.close();
  },
  siteSettings: ({ google }, lend) => lend(google.settings),
});

/** Signs in at Google, and resolves to the address with which the browser calls the app back. */
export async function signInAtGoogle(page: Page, launch: string, google: Google): Promise<string> {
  await google.showIn(page.context());
  await page.goto(launch);
  await page.getByRole('link', { name: email }).click();
  const back = page.getByRole('link', { name: 'Vesk 앱으로 돌아가기' });
  return (await back.getAttribute('href')) ?? '';
}
