import { parseDayKey, toDayKey } from './days';
import { isWithin, movedPath } from './vault-paths';

/** The vault's four root folders, in the order in which they are shown. */
export const paraRoots = ['Project', 'Area', 'Resource', 'Archive'] as const;

/** Holds a folder for each project, with the project's scroll of the same name in it. */
export const projectFolder = 'Project';

/** Holds a folder for each servant, with what it wrote by itself. */
export const servantsFolder = 'Archive/Servant';

/** The scroll for quests that belong to no project. */
export const inboxPath = 'Inbox.md';

/**
 * Root folders of older vaults and the names that took their place, in the order in which they
 * are renamed.
 */
export const legacyFolders: readonly (readonly [old: string, current: string])[] = [
  ['다이어리', 'Archive/Journal'],
  ['Journal', 'Archive/Journal'],
  ['Projects', 'Project'],
  ['Areas', 'Area'],
  ['Archive/Projects', 'Archive/Project'],
  ['Archive/Areas', 'Archive/Area'],
];

const journalFile = /^Archive\/Journal\/(\d{4})\/(\d{2})\/(\1-\2-\d{2})\.md$/;
const archiveRoot = 'Archive/';
const journalArchiveEnding = ' 보관.md';

/** The scroll that is the journal of a date. */
export function journalPath(date: Date = new Date()): string {
  return journalPathOfDay(toDayKey(date));
}

/** The scroll that is the journal of a "YYYY-MM-DD" day. */
export function journalPathOfDay(day: string): string {
  const real = toDayKey(parseDayKey(day));
  return `Archive/Journal/${real.slice(0, 4)}/${real.slice(5, 7)}/${real}.md`;
}

/** The date whose journal the scroll is, at local midnight; null for any other scroll. */
export function journalDate(path: string): Date | null {
  const day = journalFile.exec(path)?.[3];
  return day === undefined ? null : parseDayKey(day);
}

/** Whether the scroll was put away: below "Archive", where only journals are still in use. */
export function isArchivedPath(path: string): boolean {
  return path.startsWith(archiveRoot) && !journalFile.test(path);
}

/** The scroll that takes what is put away from this one. */
export function archivePath(path: string): string {
  return journalFile.test(path)
    ? path.slice(0, -'.md'.length) + journalArchiveEnding
    : archiveRoot + path;
}

/** The scroll that an archived one was put away from. */
export function unarchivePath(path: string): string {
  if (path.endsWith(journalArchiveEnding)) {
    const journal = `${path.slice(0, -journalArchiveEnding.length)}.md`;
    if (journalFile.test(journal)) return journal;
  }
  return path.startsWith(archiveRoot) ? path.slice(archiveRoot.length) : path;
}

/** The path that a file or folder of an older vault has today; unchanged when nothing moved. */
export function legacyPath(path: string): string {
  for (const [old, current] of legacyFolders) {
    if (isWithin(path, old)) return movedPath(path, old, current);
  }
  return path;
}
