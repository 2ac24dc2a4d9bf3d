import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { createDoc } from '~/vault/documents/documents';
import { noteIndexState } from '~/vault/note-index/note-index';
import { closeVault, openVault } from '~/vault/opening/open-vault';
import { trashScroll } from '~/vault/scrolls/scroll-actions';
import { vaultState } from '~/vault/session';
import { startVault } from '~/vault/start-vault';
import { discardChange, workingChanges } from '~/vault/versions/working-changes';

import { restoreScroll } from './restore-scroll';

test('what another window has brought back since then comes over no scroll of its name', async () => {
  const stop = startVault();
  const vault = makeMemoryVault({ files: { '소풍.md': '김밥' } });
  await openVault(vault);
  await vi.waitFor(() => expect(noteIndexState.get().ready).toBe(true));
  await trashScroll('소풍.md');
  const [gone] = await vi.waitFor(() => {
    const changes = workingChanges(vaultState.get().files);
    expect(changes).toMatchObject([{ trashed: '.trash/소풍.md' }]);
    return changes;
  });
  await createDoc('소풍.md', '가을');
  if (gone) expect(await discardChange(gone)).toBe('소풍 2.md');
  await expect(restoreScroll('소풍.md', gone?.from ?? '', gone)).rejects.toThrow('더는 없어요');
  expect(vault.text('소풍.md')).toBe('가을');
  await closeVault();
  stop();
});
