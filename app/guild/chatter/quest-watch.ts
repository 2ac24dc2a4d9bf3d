import { indexEntries, noteIndexState } from '~/vault/note-index/note-index';
import { currentSession, type VaultSession } from '~/vault/session';

import { questEvents, type BanterCue } from './banter-cues';

type Quests = Parameters<typeof questEvents>[0];

/** A title that is being typed is not told letter by letter. */
const quietTime = 5_000;

/** Tells which quests the user adds and finishes, once nothing has changed for a moment. */
export function startQuestWatch(tell: (cues: readonly BanterCue[]) => void): () => void {
  let known: { readonly session: VaultSession | null; readonly quests: Quests } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const compare = () => {
    const session = currentSession();
    if (!noteIndexState.get().ready) return;
    const before = known?.session === session ? known.quests : undefined;
    const quests = questsNow();
    known = { session, quests };
    if (!before) return;
    const titles = new Set(Array.from(before.values(), ({ title }) => title));
    // One that only moved is not new.
    const cues = questEvents(before, quests, Date.now()).filter(
      ({ kind, detail = '' }) => kind !== 'quest-added' || !titles.has(detail),
    );
    if (cues.length > 0) tell(cues);
  };
  const follow = () => {
    clearTimeout(timer);
    // What a vault has when it opens was there before.
    if (known?.session !== currentSession()) compare();
    else timer = setTimeout(compare, quietTime);
  };
  const stop = noteIndexState.subscribe(follow);
  follow();
  return () => {
    stop();
    clearTimeout(timer);
  };
}

const questsNow = (): Quests =>
  new Map(
    Array.from(indexEntries()).flatMap(([path, { quests }]) =>
      quests.map(({ title, status }) => [`${path}\0${title}`, { title, done: status === 'done' }]),
    ),
  );
