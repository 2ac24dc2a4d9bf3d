import { joinStops } from '~/base/join-stops';
import { journalDate } from '~/grammar/places';
import { isListedPath } from '~/grammar/vault-files';
import { onRename } from '~/vault/changes';
import { closeDoc, docsInHand, findMissingDocs } from '~/vault/documents/documents';
import { isListed } from '~/vault/files/file-list';
import { currentSession, vaultState } from '~/vault/session';

import { isFileTab } from './tab-ids';
import { allGroups, type TabLayout } from './tab-layout';
import { currentLayout, dropMissingTabs, renameTabPaths, tabLayoutStore } from './tabs';

/** Lets tabs follow their files, and the texts in memory follow the tabs. */
export function startTabDocuments(): () => void {
  return joinStops([onRename(renameTabPaths), followFileList(), followLayout()]);
}

/** Closes the tabs of files that are gone. */
function followFileList(): () => void {
  let checked: readonly string[] | null = null;
  return vaultState.subscribe(() => {
    const { files, listed } = vaultState.get();
    // Only a list read from the vault itself tells that a file is missing.
    if (!listed || files === checked) return;
    checked = files;
    // What is typed while its scroll goes into the trash is saved there, without a tab.
    const kept = docsInHand().filter((path) => isListedPath(path) && !isListed(path));
    dropMissingTabs(files, (path) => kept.includes(path) || journalDate(path) !== null);
    // They are saved anew. Another window may have been the one to hear that their files went.
    const session = currentSession();
    if (session && kept.length > 0) void findMissingDocs(session, files);
  });
}

/** Closes the documents of scrolls that left their last tab, by whatever road. */
function followLayout(): () => void {
  let layout = currentLayout();
  let session = currentSession();
  const follow = () => {
    const before = layout;
    const isSameVault = session === currentSession();
    layout = currentLayout();
    session = currentSession();
    if (!isSameVault || session === null || layout === before) return;
    const open = openScrolls(layout);
    // What moved has left its old path already, so that nothing is closed there.
    for (const path of openScrolls(before)) if (!open.has(path)) void closeDoc(path, session);
  };
  return joinStops([tabLayoutStore.subscribe(follow), vaultState.subscribe(follow)]);
}

const openScrolls = (layout: TabLayout): ReadonlySet<string> =>
  new Set(allGroups(layout).flatMap((group) => group.open.filter(isFileTab)));
