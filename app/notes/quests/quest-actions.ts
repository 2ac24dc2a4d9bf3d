import { useState } from 'react';

import { errorText } from '~/base/error-text';
import { createStore } from '~/base/store';
import type { PlacedQuest } from '~/grammar/projects';

import { handOffQuest } from './hand-off';
import { trashQuest } from './quest-trash';
import { setQuestStatus } from './quest-writers';

/** As long as it is seen that a quest gets its tick. */
const freshTime = 1_000;
/** How long the lists may take to read a changed line. */
const patience = 2_000;

/**
 * Keys of quests that were finished here a moment ago: lists of open ones keep them until that was
 * seen. A list learns of a new key together with the new line, and is told when one has gone.
 */
export const freshQuests = createStore<Set<string>>(new Set());

async function finishQuest(quest: PlacedQuest): Promise<void> {
  const { key } = quest;
  freshQuests.get().add(key);
  try {
    await setQuestStatus(quest, 'done');
  } finally {
    const forget = () =>
      freshQuests.set((fresh) => new Set([...fresh].filter((other) => other !== key)));
    setTimeout(forget, freshTime);
  }
}

const idle = { raw: '', busy: false, error: '' };

/** For a row that shows a quest: what it can do, one at a time, and why the last try failed. */
export function useQuestActions(quest: PlacedQuest) {
  const { raw, status } = quest;
  const [last, setLast] = useState(idle);
  // Once the line was read anew, what was said of the old one is past.
  const { busy, error } = last.raw === raw ? last : idle;

  const act = async (action: () => Promise<void>) => {
    if (busy) return;
    const running = { raw, busy: true, error: '' };
    setLast(running);
    try {
      await action();
      setTimeout(() => setLast((current) => (current === running ? idle : current)), patience);
    } catch (failure) {
      setLast({ raw, busy: false, error: errorText(failure) });
    }
  };
  return {
    busy,
    error,
    toggle: () =>
      act(() => (status === 'done' ? setQuestStatus(quest, 'todo') : finishQuest(quest))),
    doing: () => act(() => setQuestStatus(quest, status === 'doing' ? 'todo' : 'doing')),
    remove: () => act(() => trashQuest(quest)),
    handOff: (childLines: readonly string[]) => act(() => handOffQuest(quest, childLines)),
  };
}
