import { afterEach, beforeEach, expect, test } from 'vitest';

import type { ViewRecord } from '~/base/desktop-door';
import { noticeStore } from '~/ui/notices';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { editDoc, openDoc, startDocuments } from '~/vault/documents/documents';
import { beginSession, endSession } from '~/vault/session';
import { focusedGroup } from '~/workspace/tabs/tab-layout';
import { currentLayout, openTab, tabLayoutStore } from '~/workspace/tabs/tabs';

import { canOpenTabWindow, openTabWindow } from './tab-actions';

let isFull = false;
let refuses = false;
let opened: ViewRecord[] = [];
let stopDocuments: () => void;

beforeEach(async () => {
  isFull = refuses = false;
  opened = [];
  globalThis.veskDesktop = {
    ready: async () => {},
    close: async () => {},
    async open(view) {
      if (refuses) throw new Error('창이 너무 많아요');
      opened.push(view);
    },
  };
  stopDocuments = startDocuments();
  const before = async (operation: string) => {
    if (isFull && operation === 'write') throw new Error('디스크가 가득 찼어요');
  };
  beginSession(makeMemoryVault({ files: { 'a.md': 'a' }, before }));
  openTab('a.md');
  await openDoc('a.md');
  editDoc('a.md', '새 글');
});

afterEach(() => {
  stopDocuments();
  endSession();
  tabLayoutStore.set({ byVault: {} });
  noticeStore.set([]);
  globalThis.veskDesktop = undefined;
});

const moveOut = () => openTabWindow('a.md', focusedGroup(currentLayout()).id, 'a');
const openTabs = () => focusedGroup(currentLayout()).open;

test('a tab moves into a window of its own once its text is saved', async () => {
  expect(canOpenTabWindow()).toBe(true);
  await moveOut();
  expect(opened).toEqual([{ kind: 'tab', tab: 'a.md', title: 'a' }]);
  expect(openTabs()).toEqual([]);
});

test.each([
  ['the shell refuses', () => (refuses = true), '창이 너무 많아요'],
  ['its text can’t be saved', () => (isFull = true), '디스크가 가득 찼어요'],
])('it stays when %s', async (_, fail, message) => {
  fail();
  await moveOut();
  expect(openTabs()).toEqual(['a.md']);
  expect(noticeStore.get()).toMatchObject([{ text: `새 창으로 열지 못했어요 — ${message}` }]);
});
