import { spawn } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { DatabaseSync } from '@photostructure/sqlite';
import { test as base, type Browser, type Page } from '@playwright/test';

import { build } from './build';
import { browserFolder, replaceFolderPicker, type Folder } from './folders';
import { expect } from './journey';
import { editor } from './workspace';

interface AccountSite {
  readonly origin: string;
  /** Everything that the site keeps, as it lies on the disk. */
  readStored(): Promise<string>;
  /** The site's tables that hold anything, with their number of rows. */
  countRows(): Readonly<Record<string, number>>;
  /** The next link that the site mails to the address. */
  mailedLink(address: string): Promise<string>;
  /** The application in a browser that nobody has used yet. */
  openDevice(): Promise<Page>;
}

/** Journeys on a site of their own, where nobody has an account yet. */
export const test = base.extend<{
  /** Whether the site sends mails, and so wants addresses confirmed. */
  readonly hasMail: boolean;
  /** What else the environment says to it. */
  readonly siteSettings: Readonly<Record<string, string>>;
  readonly accounts: AccountSite;
}>({
  hasMail: [false, { option: true }],
  siteSettings: [{}, { option: true }],
  accounts: async ({ browser, hasMail, siteSettings }, lend) => {
    const site = await startSite(browser, hasMail, siteSettings);
    await lend(site);
    await site.close();
  },
});

async function startSite(
  browser: Browser,
  hasMail: boolean,
  settings: Readonly<Record<string, string>>,
) {
  const home = await mkdtemp(join(tmpdir(), 'vesk-accounts-'));
  const data = join(home, 'data');
  const mails = join(home, 'mails');
  const openedLinks = new Set<string>();
  const program = spawn(process.execPath, [join(build, 'hosts/site.js')], {
    env: {
      ...process.env,
      ...settings,
      CI: 'true',
      PORT: '0',
      VESK_DATA: data,
      ...(hasMail && { VESK_MAIL: mails }),
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = new Promise<void>((resolve) => program.once('exit', () => resolve()));
  const address = await new Promise<string>((resolve, reject) => {
    program.stdout.once('data', (line: Buffer) => resolve(line.toString().trim()));
    program.once('exit', () => reject(new Error('The site has ended.')));
  });
  const { origin } = new URL(address);
  const pages: Page[] = [];
  return {
    origin,
    async readStored() {
      const files = await readdir(data);
      const contents = await Promise.all(files.map((name) => readFile(join(data, name), 'latin1')));
      return contents.join('\n');
    },
    countRows() {
      const file = new DatabaseSync(join(data, 'site.db'), { readOnly: true });
      const tables = file.prepare(`select name from sqlite_master where type = 'table'`).all();
      const counts = tables.map(({ name }) => {
        const [row] = file.prepare(`select count(*) as rows from "${name}"`).all();
        return [name, row.rows];
      });
      file.close();
      return Object.fromEntries(counts.filter(([, rows]) => rows > 0));
    },
    async mailedLink(address: string) {
      // It answers before the mail has left.
      let link: string | undefined;
      await expect(async () => {
        const names = (await readdir(mails)).toSorted().toReversed();
        const texts = await Promise.all(names.map((name) => readFile(join(mails, name), 'utf8')));
        link = texts
          .filter((text) => text.includes(`To: ${address}`))
          .flatMap((mail) => plainText(mail).match(/https?:\S+/) ?? [])
          .find((found) => !openedLinks.has(found));
        expect(link).toBeDefined();
      }).toPass();
      openedLinks.add(link ?? '');
      return link ?? '';
    },
    async openDevice() {
      const context = await browser.newContext({
        baseURL: origin,
        locale: 'ko-KR',
        viewport: { width: 1440, height: 900 },
        reducedMotion: 'reduce',
      });
      await replaceFolderPicker(context);
      const page = await context.newPage();
      pages.push(page);
      await page.goto('/workspace');
      return page;
    },
    async close() {
      for (const page of pages) await page.context().close();
      program.kill();
      await ended;
      await rm(home, { recursive: true });
    },
  };
}

/** The readable part of a mail, however it was packed for the road. */
function plainText(mail: string): string {
  const [head = '', ...rest] = mail.split('\r\n\r\n');
  const body = rest.join('\r\n\r\n');
  if (/encoding: base64/i.test(head)) return Buffer.from(body, 'base64').toString();
  return body.replace(/=\r\n/g, '').replace(/=3D/g, '=');
}

export const password = '안개 낀 등대섬';

/** Signs up on the screen that is shown while no vault is open. */
export async function signUp(page: Page, email: string): Promise<void> {
  await page.getByRole('button', { name: '계정이 없나요? 이메일로 가입' }).click();
  await page.getByRole('textbox', { name: '이메일' }).fill(email);
  await page.getByRole('textbox', { name: '비밀번호' }).fill(password);
  await page.getByRole('button', { name: '이메일로 가입', exact: true }).click();
}

export async function signIn(page: Page, email: string, secret = password): Promise<void> {
  await page.getByRole('textbox', { name: '이메일' }).fill(email);
  await page.getByRole('textbox', { name: '비밀번호' }).fill(secret);
  await page.keyboard.press('Enter');
}

export interface AccountFolder extends Folder {
  /** What lies in the folder itself. */
  list(): Promise<string[]>;
}

/** Where the browser keeps the only vault of whoever is signed in. */
export async function accountFolder(page: Page): Promise<AccountFolder> {
  const place = await page.evaluate(async () => {
    const ask = async (path: string) => (await fetch(`/api/${path}`)).json();
    const [{ user }, [vault]] = await Promise.all([ask('auth/get-session'), ask('sync/vaults')]);
    return `${user.id}/${vault.id}`;
  });
  const accounts = browserFolder(page, 'vesk-accounts');
  return {
    ...accounts,
    write: (path, text) => accounts.write(`${place}/${path}`, text),
    read: (path) => accounts.read(`${place}/${path}`),
    remove: (path) => accounts.remove(`${place}/${path}`),
    list: () =>
      page.evaluate(async (path) => {
        let folder = await navigator.storage.getDirectory();
        for (const name of path.split('/')) folder = await folder.getDirectoryHandle(name);
        const names = [];
        for await (const name of folder.keys()) names.push(name);
        return names;
      }, `vesk-accounts/${place}`),
  };
}

/** Makes the first vault of the account, and a scroll in it with this text. */
export async function startVault(page: Page, scroll: string, text: string): Promise<void> {
  await page.getByRole('button', { name: '새 볼트 만들기' }).click();
  await page.getByRole('button', { name: '새 스크롤', exact: true }).first().click();
  await expect(page.getByRole('textbox', { name: '이름' })).toBeFocused();
  await page.keyboard.type(scroll);
  await page.keyboard.press('Enter');
  await expect(editor(page)).toBeFocused();
  await page.keyboard.type(text);
}
