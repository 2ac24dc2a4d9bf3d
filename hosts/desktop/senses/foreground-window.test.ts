import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { watchForeground, type Reading } from './foreground-readings';
import { makeForegroundWindow } from './foreground-window';
import { programFile } from './program-files';

const minute = 60_000;
const caller = { signal: new AbortController().signal, tell() {}, tellAll() {} };
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('what is in front is told with its past, until the user is away', async () => {
  vi.useFakeTimers({ now: 100 * minute });
  let next: (reading: Reading) => void = () => undefined;
  const requests = makeForegroundWindow(async function* () {
    for (;;) yield await new Promise<Reading>((resolve) => (next = resolve));
  });
  const ask = (operation: string, input = {}) => requests[operation]?.(input, caller);
  const show = async (app: string, title: string, isFullScreen = false) => {
    const answer = ask('activity.watch');
    next({ app, title, isFullScreen });
    await vi.advanceTimersByTimeAsync(0);
    await answer;
    return ask('activity.timeline');
  };
  const since = Date.now();
  expect(await show('Code', '(1) 등대.ts')).toEqual({
    ...{ observing: true, idle: false },
    current: { app: 'code.exe', title: '(1) 등대.ts', since, busy: 0 },
    events: [{ kind: 'window', text: 'code.exe · (1) 등대.ts', at: since }],
  });
  vi.advanceTimersByTime(9 * minute);
  await ask('activity.here', { here: true });
  expect(await show('Code', '')).toMatchObject({ current: { app: 'vesk.exe', busy: 0 } });
  await ask('activity.here', { here: false });
  expect(await show('mpv', '영화', true)).toMatchObject({ idle: false, current: { busy: 1 } });
  vi.advanceTimersByTime(10 * minute);
  // A counter goes on by itself.
  expect(await show('mpv', '(2) 영화', true)).toMatchObject({ idle: true });
  expect(await show('Code', '등대.ts')).toMatchObject({ idle: false });
});

test('where no window can be read, nothing is observed, and hardly anybody looks', async () => {
  vi.useFakeTimers();
  const next = async () => Promise.reject(new Error('There is no display.'));
  const look = vi.fn(() => ({ [Symbol.asyncIterator]: () => ({ next }) }));
  const { 'activity.watch': watch } = makeForegroundWindow(look);
  const nothing = { observing: false, idle: false, current: null, events: [] };
  expect(await watch?.({}, caller)).toEqual(nothing);
  // Servants want to know every few seconds.
  expect(await watch?.({}, caller)).toEqual(nothing);
  expect(look).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(5 * minute);
  await watch?.({}, caller);
  expect(look).toHaveBeenCalledTimes(2);
});

test.runIf(process.platform === 'linux')('windows are read where X shows them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vesk-xprop-'));
  const facts = String.raw`WM_CLASS = "google-chrome", "Google-chrome"
_NET_WM_NAME = "등대 \"하나\" - YouTube - Google Chrome"
WM_NAME = "?"
_NET_WM_STATE = _NET_WM_STATE_FULLSCREEN`;
  const program = `#!/bin/sh
if [ "$1" = -root ]; then echo '_NET_ACTIVE_WINDOW: window id # 0x1c00003'; else cat <<'END'
${facts}
END
fi`;
  await writeFile(join(folder, 'xprop'), program);
  await chmod(join(folder, 'xprop'), 0o755);
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  for await (const reading of watchForeground(AbortSignal.timeout(10_000))) {
    const title = '등대 "하나" - YouTube - Google Chrome';
    expect(reading).toEqual({ app: 'Google-chrome', title, isFullScreen: true });
    expect(programFile(reading.app)).toBe('chrome.exe');
    break;
  }
  await rm(folder, { recursive: true });
});
