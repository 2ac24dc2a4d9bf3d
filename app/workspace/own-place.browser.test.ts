import { afterEach, expect, test } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession } from '~/vault/session';

import { startOwnPlace } from './own-place';
import { shellStore } from './shell-state';
import type { StageId } from './stages';
import { focusedGroup } from './tabs/tab-layout';
import { currentLayout, openTab, tabLayoutStore } from './tabs/tabs';

afterEach(() => {
  endSession();
  sessionStorage.clear();
  tabLayoutStore.set({ byVault: {} });
});

const go = (stage: StageId, path: string) => {
  shellStore.set((shell) => ({ ...shell, stage }));
  openTab(path);
};
const place = () => [shellStore.get().stage, focusedGroup(currentLayout()).active];

test('a tab that is loaded again goes on where it was, a new one where the last one was', () => {
  beginSession(makeMemoryVault({ files: { 'a.md': '', 'b.md': '' } }));
  go('calendar', 'a.md');
  const leave = startOwnPlace();
  window.dispatchEvent(new Event('pagehide'));
  leave();

  // What another tab saves is what this one reads first.
  go('scroll', 'b.md');
  startOwnPlace()();
  expect(place()).toEqual(['calendar', 'a.md']);

  sessionStorage.clear();
  go('scroll', 'b.md');
  startOwnPlace()();
  expect(place()).toEqual(['scroll', 'b.md']);
});
