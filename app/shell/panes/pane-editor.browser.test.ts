import { afterEach, expect, test, vi } from 'vitest';

import { afterFirstText } from '~/base/first-text';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { closeVault, openVault } from '~/vault/opening/open-vault';
import { vaultState } from '~/vault/session';
import { startActiveScroll, activeDocStore } from '~/workspace/tabs/active-scroll';
import { openScroll } from '~/workspace/tabs/tabs';

import { startPaneDownloads } from './pane-editor';

afterEach(async () => {
  vi.unstubAllGlobals();
  await closeVault();
});

test('who changes into another vault gets their scroll before its lists, each time', async () => {
  // The lists don't wait for a text without end: on a busy machine, they would come by themselves.
  const { setTimeout: later } = window;
  const endless = 1_000;
  vi.stubGlobal('setTimeout', (run: () => void, time = 0) =>
    time < endless ? later(run, time) : 0,
  );
  const stops = [startPaneDownloads(), startActiveScroll()];
  const vaults = ['집', '일터'].map((name) => makeMemoryVault({ name, files: { 'a.md': name } }));
  for (const vault of vaults) {
    await openVault(vault);
    openScroll('a.md');
    activeDocStore.set({ path: 'a.md', body: vault.name });
  }
  for (const vault of vaults) {
    const opened = openVault(vault);
    await vi.waitFor(() => expect(vaultState.get()).toMatchObject({ name: vault.name }));
    const listed = vi.fn();
    void afterFirstText().then(listed);
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(listed).not.toHaveBeenCalled();
    activeDocStore.set({ path: 'a.md', body: vault.name });
    await vi.waitFor(() => expect(listed).toHaveBeenCalled());
    await opened;
  }
  for (const stop of stops) stop();
});
