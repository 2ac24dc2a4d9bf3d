import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { joinStops } from '~/base/join-stops';
import { folderOf, freePath, pathsBelow } from '~/grammar/vault-paths';
import { onRename, type Renames } from '~/vault/changes';
import { readVaultBytes, readVaultText, writeVaultText } from '~/vault/files/files';
import { moveFolderInto } from '~/vault/scrolls/scroll-actions';
import { currentSession, openSession, vaultState, type VaultSession } from '~/vault/session';

import { archiveName, servantArchiveFolder } from '../people/servant-folder';
import { getServants, subscribeServantList } from '../people/servants-file';
import { archivePath, isServantScroll, kindFolders, poemMarkdown } from './poem-scroll';
import { listPoems, patchPoem, poemsFile, type Poem } from './poems';

/** Every poem also lies in the vault as a scroll, for the user to read, keep and change. */

const unkept = (): readonly Poem[] =>
  listPoems(poemsFile.store.get()).filter(({ kept }) => kept === undefined);

/** Writes a poem's scroll. One that already holds exactly this is taken for it. */
async function archivePoem(session: VaultSession, poem: Poem): Promise<void> {
  const text = poemMarkdown(poem);
  const path = archivePath(poem);
  const there = await readVaultText(path, session).catch(() => null);
  let kept = path;
  if (there?.text !== text) {
    const isTaken = async (other: string) => (await readVaultBytes(other, session)) !== null;
    kept = await freePath(path, isTaken);
    await writeVaultText(kept, text, null, session);
  }
  await poemsFile.update((file) => patchPoem(file, poem.id, { kept }), session);
}

let isArchiving = false;

/** Writes the scrolls that are missing. What fails is tried again with the next change of the poems. */
async function archiveUnkept(): Promise<void> {
  const session = currentSession();
  if (isArchiving || !session || vaultState.get().phase !== 'ready') return;
  isArchiving = true;
  const tried = new Set<string>();
  // Looked up anew each time: poems may come while others are written.
  const next = () => unkept().find(({ id }) => !tried.has(id));
  for (let poem = next(); poem && session.isOpen; poem = next()) {
    tried.add(poem.id);
    await archivePoem(session, poem).catch(() => undefined);
  }
  isArchiving = false;
  // Another vault was opened meanwhile.
  if (!session.isOpen) await archiveUnkept();
}

function followRenames(renames: Renames): void {
  const moved = listPoems(poemsFile.store.get()).flatMap(({ id, kept }) => {
    const path = kept === undefined ? undefined : renames.get(kept);
    return path === undefined ? [] : [[id, path] as const];
  });
  if (moved.length === 0) return;
  poemsFile
    .update((file) => moved.reduce((next, [id, kept]) => patchPoem(next, id, { kept }), file))
    .catch((error: unknown) =>
      appLog('warn', '서번트', `시의 자리를 적지 못했다 — ${errorText(error)}`),
    );
}

interface FolderMove {
  readonly from: string;
  readonly to: string;
}

/** Folders of the vault itself, whatever a servant is called. */
const ownFolders = new Set([
  ...['archive/journal', 'archive/servant', 'archive/project', 'archive/area'],
  ...['archive/resource', 'archive/notes'],
]);

/** What older versions kept beside the folder of all servants, and where it belongs. `files` are sorted. */
export const legacyArchiveMoves = (
  names: readonly string[],
  files: readonly string[],
): readonly FolderMove[] =>
  names.flatMap((name) => {
    const from = `Archive/${archiveName(name)}`;
    const to = servantArchiveFolder(name);
    const old = archiveName(name) === '' ? [] : pathsBelow(files, from);
    if (old.length === 0 || ownFolders.has(from.toLowerCase())) return [];
    const parts = Object.values(kindFolders).map((kind) => ({
      from: `${from}/${kind}`,
      to: `${to}/${kind}`,
    }));
    const isWhole = old.every((path) => parts.some((part) => path.startsWith(`${part.from}/`)));
    return (isWhole ? [{ from, to }] : parts).filter(
      (move) => pathsBelow(files, move.from).length > 0 && pathsBelow(files, move.to).length === 0,
    );
  });

/** The user may have a folder of the same name, whose scrolls no servant wrote. */
async function holdsOnlyPoems(session: VaultSession, folder: string): Promise<boolean> {
  for (const path of pathsBelow(vaultState.get().files, folder)) {
    const file = await readVaultText(path, session).catch(() => null);
    if (!file || !isServantScroll(file.text)) return false;
  }
  return true;
}

let isMoving = false;

async function moveOldArchives(): Promise<void> {
  const { phase, listed, files } = vaultState.get();
  if (isMoving || phase !== 'ready' || !listed) return;
  const moves = legacyArchiveMoves(
    getServants().map(({ name }) => name),
    files,
  );
  if (moves.length === 0) return;
  isMoving = true;
  const session = openSession();
  for (const { from, to } of moves) {
    if (!(await holdsOnlyPoems(session, from)) || !session.isOpen) continue;
    try {
      await moveFolderInto(from, folderOf(to));
      appLog('info', '서번트', `${from}/ → ${to}/ 로 옮겼다`);
    } catch (error) {
      appLog('warn', '서번트', `${from}/ 을 옮기지 못했다 — ${errorText(error)}`);
    }
  }
  isMoving = false;
}

/** Keeps the scrolls of the servants' poems: writes what is missing, and knows where each was moved. */
export function startPoemArchive(): () => void {
  const archive = () => void archiveUnkept();
  const move = () => void moveOldArchives();
  const stops = [
    poemsFile.store.subscribe(archive),
    onRename(followRenames),
    vaultState.subscribe(move),
    subscribeServantList(move),
  ];
  archive();
  move();
  return joinStops(stops);
}
