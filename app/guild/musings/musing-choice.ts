import { day } from '~/base/durations';
import type { NoteLine } from '~/grammar/note-lines';
import { journalPath } from '~/grammar/places';
import { isListed } from '~/vault/files/file-list';
import { indexedHash, indexEntries } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';
import { hasWebBridge } from '~/workspace/web-tab';

import { driveNeed, type DriveName } from '../heart/drives';
import { openWants, type Want } from '../heart/want-steps';
import { getWantState } from '../heart/wants';
import { servantById } from '../people/servants-file';
import { senseOn } from '../senses/sense-switches';
import { foldSpaces } from '../words/blanks';
import { activation } from '../words/forgetting';
import { isSensitive } from '../words/secrets';
import { notebookEntries, notebookFile, searchLogs, type MusingAct } from './notebook';
import { aphorismThoughts } from './poem-material';
import { pickPoemToRevise } from './poem-revision';
import { isPoemDue } from './poems';

/** The acts that a servant chooses itself. News come to it. */
export type ChosenAct = Exclude<MusingAct, 'news'>;

/** What a wish may lead to, the best first. The others need the user. */
const driveActs: Readonly<Record<DriveName, readonly ChosenAct[]>> = {
  bond: [],
  curious: ['answer', 'read', 'browse'],
  useful: [],
  fun: ['poem', 'aphorism', 'revise', 'jot'],
};

/** A question in one of the vault's scrolls. */
interface PlacedQuestion extends NoteLine {
  readonly path: string;
}

/** The words with which a question is searched for. */
export const questionQuery = (title: string): string =>
  foldSpaces(title.replace(/[?？]+\s*$/, '')).slice(0, 120);

const canBrowse = (): boolean => senseOn('browse') && hasWebBridge();

/**
 * A question that the servant may look up: one that nobody searched for lately, that is left to no other servant, and
 * holds nothing that must not leave the computer. Out of several scrolls, the last by its path.
 */
export function openQuestionFor(servantId: string, now: number): PlacedQuestion | null {
  if (!canBrowse()) return null;
  const name = servantById(servantId)?.name;
  const searched = new Set(
    searchLogs(notebookFile.store.get())
      .filter(({ at }) => now - at < 3 * day)
      .map(({ query }) => query.trim()),
  );
  const isOpen = ({ kind, answered, by, title }: NoteLine) => {
    if (kind !== 'ask' || answered || (by !== null && by !== name) || isSensitive(title))
      return false;
    const query = questionQuery(title);
    return query !== '' && !searched.has(query);
  };
  let found: PlacedQuestion | null = null;
  for (const [path, { vesks }] of indexEntries()) {
    if (vesks.length === 0 || /(?:^|\/)\./.test(path) || (found && path < found.path)) continue;
    const question = vesks.find(isOpen);
    if (question) found = { ...question, path };
  }
  return found;
}

/** The content of the journal in which each servant found nothing new, by the note index. */
const readThrough = new Map<string, string | undefined>();

/** Until the journal changes, the servant doesn't look into it again. */
export const noteReadThrough = (servantId: string, path: string): void =>
  void readThrough.set(servantId, indexedHash(path));

function mayReadJournal(servantId: string, now: number): boolean {
  const path = journalPath(new Date(now));
  const isKnown = readThrough.has(servantId) && readThrough.get(servantId) === indexedHash(path);
  return senseOn('journal') && isListed(path) && !isKnown;
}

const isPossible: Readonly<Record<ChosenAct, (servantId: string, now: number) => boolean>> = {
  answer: (servantId, now) => openQuestionFor(servantId, now) !== null,
  read: mayReadJournal,
  browse: canBrowse,
  poem: (servantId, now) => isPoemDue(servantId, 'poem', now),
  aphorism: (servantId, now) =>
    isPoemDue(servantId, 'aphorism', now) && aphorismThoughts(servantId).length > 0,
  revise: (servantId, now) => pickPoemToRevise(servantId, now, 0) !== null,
  jot: () => true,
};

const attempts = new Map<string, readonly number[]>();

/** The servant did something alone, or tried to: that keeps it from the next for a while. */
export function noteAttempt(servantId: string, now: number): void {
  attempts.set(servantId, [...(attempts.get(servantId) ?? []), now].slice(-8));
}

/** When the servant did something alone. What came of an attempt has its time, and doesn't count again. */
const musingTimes = (servantId: string): readonly number[] => [
  ...new Set([
    ...notebookEntries(notebookFile.store.get(), servantId).map(({ at }) => at),
    ...(attempts.get(servantId) ?? []),
  ]),
];

/** However empty a drive is, attempts that came to nothing make the servant wait: the more, the longer. */
const mostUrge = 0.98;

/** What a servant does next, and the wish from which it does so. */
interface MusingPick {
  readonly want: Want;
  readonly act: ChosenAct;
  /** From 0 to 1, how much it longs for it. */
  readonly urge: number;
}

/** `times`: when the servant did something alone. What is possible is only asked for wishes that press enough. */
export function pickMusing(
  state: ReturnType<typeof getWantState>,
  times: readonly number[],
  now: number,
  mayDo: (act: ChosenAct) => boolean,
): MusingPick | null {
  const threshold = 0.5 + 0.5 * activation(times, now);
  const pressing = openWants(state)
    .map((want) => ({ want, urge: driveNeed(state.drives, want.drive, now) }))
    .filter(({ urge }) => Math.min(urge, mostUrge) >= threshold)
    .toSorted((a, b) => b.urge - a.urge);
  for (const { want, urge } of pressing) {
    const act = driveActs[want.drive].find(mayDo);
    if (act) return { want, act, urge };
  }
  return null;
}

export function nextMusing(servantId: string, now: number): MusingPick | null {
  if (vaultState.get().phase !== 'ready') return null;
  const mayDo = (act: ChosenAct) => isPossible[act](servantId, now);
  return pickMusing(getWantState(servantId), musingTimes(servantId), now, mayDo);
}

/** How much the servant longs to do something alone; null when it doesn't, or there is nothing to do. */
export const musingUrge = (servantId: string, now: number): number | null =>
  nextMusing(servantId, now)?.urge ?? null;
