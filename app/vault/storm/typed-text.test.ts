import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { localKeys } from '~/base/device-database';
import { noAnswer } from '~/base/no-answer';

import type { Vault } from '../back-ends/back-end';
import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import { StormBrowser, type StormPage } from './storm-browser';
import { pass, stopTime, wait } from './storm-weather';
import type { TypingPage } from './typing-page';

/** What several windows, one after the other or side by side, make of a scroll with the lines "A" and "B". */
const path = '글.md';
let browser: StormBrowser;
let vault: MemoryVault;
let stops: (() => void)[];

beforeEach(() => {
  stops = [stopTime()];
  browser = new StormBrowser();
  stops.unshift(browser.install());
  const files = { [path]: 'A\nB', '.vesk/data/quests.json': '[]' };
  vault = makeMemoryVault({ key: `typed-text ${Math.random()}`, files });
});

afterEach(() => {
  browser.kill();
  for (const stop of stops) stop();
});

interface Window {
  readonly page: StormPage;
  readonly app: TypingPage;
}

/** Opens the scroll in a new window, which reaches the vault in its own way. */
async function open(way: Partial<Vault> = {}): Promise<Window> {
  const page = browser.openPage();
  vi.resetModules();
  const app = await browser.run(page, async () => {
    const { TypingPage } = await import('./typing-page');
    const opened = new TypingPage();
    await opened.open({ ...vault, ...way });
    return opened;
  });
  await browser.run(page, () => app.show(path));
  await pass(500);
  return { page, app };
}

const shown = ({ app }: Window): string | undefined => app.editors[0]?.text;

function type({ app, page }: Window, text: string): void {
  const [editor] = app.editors;
  if (!editor) throw new Error('The scroll is not open.');
  browser.run(page, () => app.write(editor, text));
}

/** Closes a window; what its page began goes on for a moment. */
async function close({ page }: Window): Promise<void> {
  browser.run(page, () => page.window.dispatchEvent(new Event('pagehide')));
  await new Promise(setImmediate);
  browser.endPage(page);
}

test('lines that are written on in both places stand there once', async () => {
  const window = await open();
  type(window, 'A\nB\nx');
  await pass(2_000);
  type(window, 'A\nB y\nx z');
  vault.outside(path, 'A\nB\np\nx');
  await pass(5_000);
  expect([vault.text(path), shown(window)]).toEqual(['A\nB y\np\nx z', 'A\nB y\np\nx z']);
});

test('a line whose blank another program cuts off is written on, not doubled', async () => {
  const window = await open();
  type(window, 'A\nB\nx ');
  await pass(2_000);
  vault.outside(path, 'A\nB\nx');
  type(window, 'A\nB\nneu\nx y');
  await pass(5_000);
  expect(vault.text(path)).toBe('A\nB\nneu\nx y');
});

test('a save that arrived in vain for its window is no change by others', async () => {
  let answers = true;
  const write: Vault['write'] = async (...args) => {
    await vault.write(...args);
    if (!answers) throw noAnswer('The connection broke.');
  };
  const window = await open({ write });
  answers = false;
  type(window, 'A\nB\nx');
  await pass(1_500);
  type(window, 'A\nB\ny');
  await pass(900);
  type(window, 'A\nB\ny z');
  await pass(3_000);
  browser.endPage(window.page);
  expect(shown(await open())).toBe('A\nB\ny z');
  await pass(5_000);
  expect(vault.text(path)).toBe('A\nB\ny z');
});

test('the last words of a window are there that closes while another one takes up those of a third', async () => {
  const write: Vault['write'] = async () => {
    throw new Error('The disk is full.');
  };
  let slowness = 0;
  const read: Vault['read'] = async (name) => {
    if (slowness > 0) await wait(slowness);
    return vault.read(name);
  };
  const first = await open({ write });
  await open({ read });
  const second = await open({ write });
  slowness = 300;
  type(first, 'A\nB\nx');
  type(second, 'A y\nB');
  await pass(3_000);
  await close(first);
  await pass(800);
  type(second, 'A y z\nB');
  await close(second);
  await pass(10_000);
  expect(vault.text(path)).toBe('A y z\nB\nx');
});

test('words of a window that just closed are there once, whoever saves them', async () => {
  // A shell writes what it was sent when the window is gone, and then says so.
  const numbers = new Set<number>();
  let arrive = () => {};
  const late = new Promise<void>((resolve) => (arrive = resolve));
  const saveLog = {
    run: () => '1',
    written: () => late.then(() => ({ run: '1', numbers })),
  };
  const write: Vault['write'] = (...args) => {
    const reach = async () => {
      await late;
      await vault.write(...args);
      numbers.add(args[3]?.number ?? 0);
    };
    return browser.run(undefined, reach).then(() => new Promise(() => undefined));
  };
  const other = await open({ saveLog });
  const closing = await open({ saveLog, write });
  type(closing, 'A\nB\nx');
  await close(closing);
  await pass(1_000);
  type(other, 'A\nB y');
  await pass(500);
  arrive();
  await pass(1_000);
  expect(shown(other)).toBe('A\nB y\nx');
  type(other, 'A\nB y\nx z');
  await pass(5_000);
  expect(vault.text(path)).toBe('A\nB y\nx z');
});

test('a page that ends in a folder of the browser leaves its last words to the next one', async () => {
  const write = vi.fn(vault.write);
  const way = { write, endsWithPage: true };
  const closing = await open(way);
  type(closing, 'A\nB x');
  await pass(500);
  await close(closing);
  vault.outside(path, 'A\nB p');
  expect(shown(await open(way))).toBe('A\nB x p');
  await pass(3_000);
  expect([vault.text(path), write.mock.calls.length]).toEqual(['A\nB x p', 1]);

  // The browser may show the page again.
  const left = await open(way);
  type(left, 'A\nB x p\ny');
  browser.run(left.page, () => left.page.window.dispatchEvent(new Event('pagehide')));
  await pass(9_000);
  expect(vault.text(path)).toBe('A\nB x p');
  browser.run(left.page, () => left.page.window.dispatchEvent(new Event('pageshow')));
  await pass(6_000);
  expect(vault.text(path)).toBe('A\nB x p\ny');
});

test('words that were saved and deleted don’t return with an old state of the browser', async () => {
  const first = await open({ write: () => new Promise(() => undefined) });
  type(first, 'A\nB\nx');
  await close(first);
  browser.writeStorage();
  const second = await open();
  expect(shown(second)).toBe('A\nB\nx');
  await pass(3_000);
  expect(vault.text(path)).toBe('A\nB\nx');
  type(second, 'A\nB');
  await pass(3_000);
  browser.kill();
  const third = await open();
  await pass(5_000);
  expect([shown(third), vault.text(path)]).toEqual(['A\nB', 'A\nB']);
});

const full: Vault['write'] = async () => {
  throw new Error('The disk is full.');
};

test('words that can’t be saved and that the user let go don’t come back', async () => {
  const left = await open({ write: full });
  type(left, 'A\nB\nx');
  await pass(3_000);
  browser.run(left.page, () => left.app.giveUp());
  await pass(500);
  await close(left);
  expect(shown(await open())).toBe('A\nB');
});

test('words of a vault whose folder was renamed go on in the same scroll, and in no other one', async () => {
  const left = await open({ write: full });
  type(left, 'A\nB\nx');
  await pass(3_000);
  await close(left);
  const isGone = async (key: string) => key === vault.key;
  const other = makeMemoryVault({ key: 'other', files: { [path]: 'A' } });
  await open({ ...other, isGone });
  await pass(5_000);
  expect([...other.paths().filter((name) => !name.startsWith('.')), other.text(path)]).toEqual([
    path,
    'A',
  ]);

  const renamed = makeMemoryVault({ key: 'renamed', files: { [path]: 'A\nB' } });
  await open({ ...renamed, isGone: async () => false });
  await pass(5_000);
  expect(renamed.text(path)).toBe('A\nB');
  const window = await open({ ...renamed, isGone });
  await pass(5_000);
  expect([shown(window), renamed.text(path)]).toEqual(['A\nB\nx', 'A\nB\nx']);
});

test('what versions before this one left in the browser is taken up', async () => {
  const typed = { path, typed: 'A\nB\nx', hash: null, raw: 'A\nB', bom: false, unanswered: [] };
  localStorage.setItem(`vesk:unsaved:${vault.key}`, JSON.stringify([typed]));
  const window = await open();
  await pass(5_000);
  expect([shown(window), vault.text(path)]).toEqual(['A\nB\nx', 'A\nB\nx']);
  expect(localStorage.length).toBe(0);
});

test('what a full disk didn’t take survives a browser that is killed, in a long scroll too', async () => {
  const long = `${'긴 줄\n'.repeat(50_000)}`;
  vault.outside(path, long);
  const killed = await open({ write: full });
  type(killed, `위\n${long}`);
  await pass(3_000);
  browser.kill();
  const closed = await open({ write: full });
  expect(shown(closed)).toBe(`위\n${long}`);
  type(closed, `위\n${long}아`);
  await pass(500);
  type(closed, `위\n${long}아래`);
  await close(closed);
  // Little more than what differs lies in the page's own storage.
  const stored = browser.run(undefined, () => localStorage.getItem(localStorage.key(0) ?? ''));
  expect(stored?.length).toBeLessThan(1_000);
  await open();
  await pass(5_000);
  expect(vault.text(path)).toBe(`위\n${long}아래`);
  expect(await localKeys(`typed-on:${vault.key}`)).toEqual([]);
});
