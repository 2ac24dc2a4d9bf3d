import { expect, site, test } from './set-up/journey';

test('a visitor of the site reads about Vesk and opens it', async ({ page }) => {
  await page.goto('/?from=mail');
  await expect(page).toHaveURL(`${site()}/ko?from=mail`);
  await page.getByRole('link', { name: 'Vesk 열기' }).click();
  await expect(page).toHaveURL(`${site()}/workspace`);
  await expect(page.locator('#veskBootMark')).toBeHidden();
  await expect(page.locator('#root')).toBeVisible();
});

test('a slow start says so, then offers to load again', async ({ browser }) => {
  const page = await browser.newPage({ baseURL: site() }); // of its own: a clock once stopped stays so
  await page.clock.install();
  await page.route('**/assets/*.js', () => undefined); // never answered
  await page.goto('/workspace?lang=en', { waitUntil: 'commit' });
  await expect(page.locator('#veskBootMark')).toBeVisible();
  const movements = () => page.evaluate(() => document.getAnimations().length);
  expect(await movements()).toBe(2);
  await page.emulateMedia({ reducedMotion: 'reduce' });
  expect(await movements()).toBe(0);
  await page.clock.runFor(4_000);
  await expect(page.getByText('Loading Vesk.')).toBeVisible();
  await expect(page.getByRole('button')).toBeHidden();
  await page.clock.runFor(20_000);
  await expect(page.getByRole('button', { name: 'Reload' })).toBeVisible();
  await page.close();
});

test('a start that failed is told, and tried again once when the server answers', async ({
  page,
}) => {
  let serverIsBack = false;
  await page.route('**/assets/*.js', (route) => (serverIsBack ? route.continue() : route.abort()));
  await page.route('**/alive.js', (route) => (serverIsBack ? route.continue() : route.abort()));
  await page.goto('/workspace');
  await expect(page.getByText('개발 서버에 다시 연결하는 중입니다.')).toBeVisible();
  serverIsBack = true;
  await expect(page.locator('#veskBootMark')).toBeHidden();

  serverIsBack = false;
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Vesk를 불러오지 못했습니다.' })).toBeVisible();
  await expect(page.getByText('화면 파일을 받지 못했습니다: /assets/')).toBeVisible();
  await expect(page.getByRole('button', { name: '다시 불러오기' })).toBeVisible();
});

test('a desktop window that this version does not know is closed', async ({ browser }) => {
  const page = await browser.newPage({ baseURL: site() });
  await page.addInitScript(() => {
    const veskDesktop = {
      view: { kind: 'assistant' },
      ready: async () => undefined,
      close: async () => void (document.title = 'closed'),
    };
    Object.assign(window, { veskDesktop });
  });
  await page.goto('/');
  await expect(page).toHaveTitle('closed');
  await expect(page.locator('#root')).toBeEmpty();
  await page.close();
});

test('the site can be installed as an app of its own', async ({ page }) => {
  await page.goto('/workspace');
  const place = await page.locator('link[rel="manifest"]').getAttribute('href');
  const manifest = await (await page.request.get(place ?? '')).json();
  expect(manifest).toMatchObject({ name: 'Vesk', start_url: '/workspace', display: 'standalone' });
  const drawnSizes = await page.evaluate(
    (icons: readonly { readonly src: string }[]) =>
      Promise.all(
        icons.map(async ({ src }) => {
          const icon = new Image();
          icon.src = src;
          await icon.decode();
          return `${icon.naturalWidth}x${icon.naturalHeight}`;
        }),
      ),
    manifest.icons,
  );
  expect(drawnSizes).toEqual(['192x192', '512x512', '512x512']);
  expect(manifest.icons).toMatchObject(drawnSizes.map((sizes) => ({ sizes })));
});
