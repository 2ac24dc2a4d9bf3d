import { useDeferredValue } from 'react';

import { projectFolder } from '~/grammar/places';
import {
  listProjects,
  placeQuest,
  placeQuests,
  type PlacedQuest,
  type PlacedSchedule,
  type ProjectInfo,
} from '~/grammar/projects';
import type { NoteIndexEntry } from '~/grammar/scroll-record';
import { pathsBelow } from '~/grammar/vault-paths';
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

/** The lines of a scroll as they were placed, and the record that they come from. */
interface PlacedScroll {
  readonly entry: NoteIndexEntry;
  readonly quests: readonly PlacedQuest[];
  readonly schedules: readonly PlacedSchedule[];
}

type PlacedScrolls = ReadonlyMap<string, PlacedScroll>;

/** Places the lines of all scrolls that have some. What says the same as it did in `known` is kept. */
function placeScrolls(
  projects: readonly ProjectInfo[],
  now: Date,
  known: PlacedScrolls,
): PlacedScrolls {
  const scrolls = new Map<string, PlacedScroll>();
  for (const [path, entry] of indexEntries()) {
    if (entry.quests.length === 0 && entry.schedules.length === 0) continue;
    const before = known.get(path);
    if (before?.entry === entry) scrolls.set(path, before);
    else if (before && hasSameLines(before.entry, entry)) scrolls.set(path, { ...before, entry });
    else scrolls.set(path, placeScroll(path, entry, projects, now));
  }
  return scrolls;
}

const placeScroll = (
  path: string,
  entry: NoteIndexEntry,
  projects: readonly ProjectInfo[],
  now: Date,
): PlacedScroll => ({
  entry,
  quests: placeQuests(entry.quests, path, projects, now),
  schedules: entry.schedules.map((item) =>
    Object.assign({}, item, placeQuest(item, path, projects, now)),
  ),
});

/** Most of what is typed is between the quests and plans. */
const hasSameLines = (a: NoteIndexEntry, b: NoteIndexEntry): boolean =>
  JSON.stringify([a.quests, a.schedules]) === JSON.stringify([b.quests, b.schedules]);

/** The lines of all scrolls as one list: the one from before, when it has the same ones. */
function joinLines<Line>(
  scrolls: PlacedScrolls,
  linesOf: (scroll: PlacedScroll) => readonly Line[],
  before: readonly Line[] = [],
): readonly Line[] {
  const lines = Array.from(scrolls.values()).flatMap(linesOf);
  const isSame = lines.length === before.length && lines.every((line, at) => line === before[at]);
  return isSame ? before : lines;
}

interface Snapshot extends VaultQuests {
  readonly files: readonly string[];
  readonly emptyFolders: readonly string[];
  readonly version: number;
  /** What a date without a year means. */
  readonly year: number;
  readonly scrolls: PlacedScrolls;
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
  const before = last;
  const now = new Date();
  const year = now.getFullYear();
  const isRead = before?.version === version && before.year === year;
  if (isRead && before.files === files && before.emptyFolders === emptyFolders) return before;

  const projects = currentProjects(files, emptyFolders);
  const isPlaced = before?.projects === projects && before.year === year;
  if (isRead && isPlaced) {
    last = { ...before, files, emptyFolders };
    return last;
  }
  const scrolls = placeScrolls(projects, now, isPlaced ? before.scrolls : new Map());
  const quests = joinLines(scrolls, (scroll) => scroll.quests, before?.quests);
  const schedules = joinLines(scrolls, (scroll) => scroll.schedules, before?.schedules);
  last = { files, emptyFolders, version, year, ready, projects, scrolls, quests, schedules };
  return last;
}

/** Lines that were placed among the same projects stay as they are, so the same ones are one array. */
function currentProjects(
  files: readonly string[],
  emptyFolders: readonly string[],
): readonly ProjectInfo[] {
  const own = pathsBelow(files, projectFolder);
  const found = listProjects(own, emptyFolders, (path) => indexEntry(path)?.state ?? null);
  return last && JSON.stringify(last.projects) === JSON.stringify(found) ? last.projects : found;
}
