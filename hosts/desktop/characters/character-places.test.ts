import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { ViewRecord } from '~/base/desktop-door';

import type { Page } from '../bridge';
import { makeDesktopBridge } from '../desktop-bridge';

const ari = { id: 'ari', name: '아리' };
const mina = { id: 'mina', name: '미나' };

let home: string;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  home = await mkdtemp(join(tmpdir(), 'vesk-places-'));
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(home, { recursive: true });
});

/** A shell whose windows are told, and open when the test lets them. */
function startShell() {
  const opened: ViewRecord[] = [];
  const told: string[] = [];
  const bridge = makeDesktopBridge({
    close: () => undefined,
    open: async (view) => void opened.push(view),
    browse: () => true,
    place: () => Promise.resolve(),
    keepAbove: () => Promise.resolve(),
    characters: join(home, 'characters.json'),
  });
  const connect = async (view?: ViewRecord) => {
    const gone: (() => void)[] = [];
    const page: Page = {
      id: crypto.randomUUID(),
      ...(view && { view }),
      tell: (event, payload) =>
        void told.push(`${view?.servantId ?? view?.kind} ${event} ${JSON.stringify(payload)}`),
      tellAll: () => undefined,
      signal: new AbortController().signal,
      onGone: (listener) => void gone.push(listener),
      whenDone: () => Promise.resolve(),
    };
    await bridge.answer('ready', {}, page);
    return {
      ask: (operation: string, input = {}) => bridge.answer(operation, input, page),
      go: () => gone.forEach((listener) => listener()),
    };
  };
  const names = () => opened.splice(0).map(({ kind, title }) => title ?? kind);
  return { connect, names, told };
}

test('who stood on the desktop comes back with the next start', async () => {
  const first = startShell();
  const main = await first.connect();
  await main.ask('servants', { servants: [ari, mina] });
  await main.ask('mascot', { servantId: 'ari', title: '아리', shown: true });
  await main.ask('mascot', { servantId: 'ari', title: '아리', shown: true });
  await main.ask('mascot', { servantId: 'mina', title: '미나', shown: true });
  expect(first.names()).toEqual(['아리', '미나']);

  const second = startShell();
  const next = await second.connect();
  await next.ask('servants', { servants: [ari] });
  expect(second.names()).toEqual(['아리']);
  const window = await second.connect({ kind: 'mascot', servantId: 'ari' });
  await next.ask('servants', { servants: [ari, mina] });
  expect(second.names()).toEqual(['미나']);

  // In another vault there is no such servant, and in the first one it is still wanted.
  await next.ask('servants', { servants: [mina] });
  expect(second.told).toContain('ari leave null');
  window.go();
  await vi.advanceTimersByTimeAsync(6_000);
  await next.ask('servants', { servants: [ari, mina] });
  expect(second.names()).toEqual(['아리']);

  // A reload is no farewell; a closed window is one, as long as the user is still there.
  const back = await second.connect({ kind: 'mascot', servantId: 'ari' });
  back.go();
  const reloaded = await second.connect({ kind: 'mascot', servantId: 'ari' });
  await vi.advanceTimersByTimeAsync(6_000);
  reloaded.go();
  await vi.advanceTimersByTimeAsync(6_000);
  await vi.waitFor(async () => {
    const third = startShell();
    await (await third.connect()).ask('servants', { servants: [ari, mina] });
    expect(third.names()).toEqual(['미나']);
  });
});

test('captions stay as long as one character stands there', async () => {
  const { connect, told } = startShell();
  const main = await connect();
  const setStanding = ({ id, name }: typeof ari, shown: boolean) =>
    main.ask('mascot', { servantId: id, title: name, shown });
  const windows = new Map<typeof ari, { readonly go: () => void }>();
  for (const servant of [ari, mina]) {
    await setStanding(servant, true);
    windows.set(servant, await connect({ kind: 'mascot', servantId: servant.id }));
  }
  await main.ask('caption', { shown: true });
  await connect({ kind: 'caption' });
  for (const [servant, window] of windows) {
    expect(told).not.toContain('caption leave null');
    await setStanding(servant, false);
    window.go();
    await vi.advanceTimersByTimeAsync(6_000);
  }
  expect(told).toEqual(['ari leave null', 'mina leave null', 'caption leave null']);
});

test('a window that opens later learns what was told last, and goes when it is called off', async () => {
  const { connect, names, told } = startShell();
  const main = await connect();
  await main.ask('publish', { topic: 'servant-speech', value: 1 });
  await main.ask('publish', { topic: 'servant-speech', value: 2 });
  await main.ask('caption', { shown: true });
  await main.ask('caption', { shown: false });
  expect(names()).toEqual(['caption']);
  const caption = await connect({ kind: 'caption' });
  expect(told).toEqual([
    'caption leave null',
    'caption state {"topic":"servant-speech","value":2}',
  ]);
  await expect(caption.ask('publish', { topic: 'x', value: 1 })).rejects.toThrow('메인 창만');
});
