import { useDeferredValue } from 'react';

import {
  listProjects,
  placeQuest,
  placeQuests,
  type PlacedQuest,
  type PlacedSchedule,
  type ProjectInfo,
} from '~/grammar/projects';
import type { NoteIndexEntry } from '~/grammar/scroll-record';
import {
  indexEntries,
  indexEntry,
  noteIndexState,
  type NoteIndexState,
} from '~/vault/note-index/note-index';
import { listEmptyFolders, useEmptyFolders } from '~/vault/scrolls/empty-folders';
import { vaultState } from '~/vault/session';

/** All quests and plans of the open vault, each with the project and the day that it belongs to. */
export interface VaultQuests {
  readonly projects: readonly ProjectInfo[];
  readonly quests: readonly PlacedQuest[];
  readonly schedules: readonly PlacedSchedule[];
  /** The whole vault was read: until then, lines are still coming in. */
  readonly ready: boolean;
}

interface PlacedScroll {
  readonly path: string;
  readonly projects: readonly ProjectInfo[];
  readonly year: number;
  readonly quests: readonly PlacedQuest[];
  readonly schedules: readonly PlacedSchedule[];
}

// A typed word brings one new record. Only its scroll's lines are placed anew.
const placedScrolls = new WeakMap<NoteIndexEntry, PlacedScroll>();

function placeScroll(
  path: string,
  entry: NoteIndexEntry,
  projects: readonly ProjectInfo[],
  now: Date,
): PlacedScroll {
  const known = placedScrolls.get(entry);
  const year = now.getFullYear();
  if (known?.path === path && known.projects === projects && known.year === year) return known;
  const quests = placeQuests(entry.quests, path, projects, now);
  const schedules = entry.schedules.map((item) =>
    Object.assign({}, item, placeQuest(item, path, projects, now)),
  );
  const placed = { path, projects, year, quests, schedules };
  placedScrolls.set(entry, placed);
  return placed;
}

/** Every quest of the vault, scroll by scroll. */
export function indexedQuests(
  projects: readonly ProjectInfo[],
  now: Date = new Date(),
): PlacedQuest[] {
  return Array.from(indexEntries()).flatMap(
    ([path, entry]) => placeScroll(path, entry, projects, now).quests,
  );
}

/** Every plan of the vault, scroll by scroll. */
export function indexedSchedules(
  projects: readonly ProjectInfo[],
  now: Date = new Date(),
): PlacedSchedule[] {
  return Array.from(indexEntries()).flatMap(
    ([path, entry]) => placeScroll(path, entry, projects, now).schedules,
  );
}

interface Snapshot extends VaultQuests {
  readonly files: readonly string[];
  readonly emptyFolders: readonly string[];
  readonly version: number;
  /** What a date without a year means. */
  readonly year: number;
}

let last: Snapshot | null = null;

/** The same arrays as long as nothing changed, shared by all that ask for them. */
export const vaultQuests = (): VaultQuests =>
  placedLines(vaultState.get().files, listEmptyFolders(), noteIndexState.get());

/** For screens: `vaultQuests`, followed live. */
export function useQuests(): VaultQuests {
  const files = vaultState.use((state) => state.files);
  return placedLines(files, useEmptyFolders(), noteIndexState.use());
}

const nothingYet: VaultQuests = { projects: [], quests: [], schedules: [], ready: false };
/** From so many quests on, a list of all of them takes longer than one picture of the screen. */
const many = 5_000;

/** `useQuests` for lists beside the screen that the user works in, which is drawn first. */
export function useQuestsBeside(): VaultQuests {
  const lines = useQuests();
  return useDeferredValue(lines, lines.quests.length < many ? lines : nothingYet);
}

function placedLines(
  files: readonly string[],
  emptyFolders: readonly string[],
  { version, ready }: NoteIndexState,
): VaultQuests {
  const now = new Date();
  const year = now.getFullYear();
  if (
    last?.files === files &&
    last.emptyFolders === emptyFolders &&
    last.version === version &&
    last.year === year
  ) {
    return last;
  }
  const found = listProjects(files, emptyFolders, (path) => indexEntry(path)?.state ?? null);
  // Lines that were placed among the same projects stay as they are.
  const isSame = JSON.stringify(last?.projects) === JSON.stringify(found);
  const projects = last && isSame ? last.projects : found;
  const quests = indexedQuests(projects, now);
  const schedules = indexedSchedules(projects, now);
  last = { files, emptyFolders, version, year, ready, projects, quests, schedules };
  return last;
}
