import { fieldsOf, textsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import type { ProjectInfo } from '~/grammar/projects';
import { switchStage } from '~/workspace/stage-switch';

import { freshQuests } from '../quests/quest-actions';

/** The views that the side panel offers as tabs. */
export const questBookViews = [
  { id: 'today', name: '오늘' },
  { id: 'upcoming', name: '다가오는' },
  { id: 'all', name: '전체' },
  { id: 'done', name: '완료' },
] as const;

const otherViews = ['archive', 'inbox'] as const;

export type BookView = (typeof questBookViews)[number]['id'] | (typeof otherViews)[number];

/** What the quest book shows. */
export interface BookChoice {
  readonly view: BookView;
  /** When set, the book shows this project, whatever `view` says. */
  readonly project: string | null;
  readonly type: string | null;
}

interface QuestBookView extends BookChoice {
  /** The types that are folded in the side panel, as "p:<project>/<type>". */
  readonly folded: readonly string[];
}

const initial: QuestBookView = { view: 'today', project: null, type: null, folded: [] };

export const questBookView = createStore(initial, { key: 'vesk-book-v1', restore });

function restore(saved: unknown): QuestBookView {
  const { view, project, type, folded } = fieldsOf(saved);
  const views = [...questBookViews.map(({ id }) => id), ...otherViews];
  return {
    view: views.find((id) => id === view) ?? initial.view,
    project: typeof project === 'string' ? project : null,
    type: typeof type === 'string' ? type : null,
    folded: textsOf(folded),
  };
}

/** For screens: what to show of this vault, where a project of another one counts as none. */
export function useBookChoice(projects: readonly ProjectInfo[]): BookChoice {
  const { view, project, type } = questBookView.use();
  const isHere = projects.some(({ name }) => name === project);
  return isHere ? { view, project, type } : { view, project: null, type: null };
}

/** The quest that was pressed last, by its `lastingKey`, or the id of a deleted one: what the Delete key means. */
export const pickedQuestStore = createStore<string | null>(null);

/** Shows something else in the book, and the book where a scroll took its place. */
export function chooseInBook(
  view: BookView,
  project: string | null = null,
  type: string | null = null,
): void {
  pickedQuestStore.set(null);
  // What was just ticked in one list is looked for in "완료".
  freshQuests.set(new Map());
  questBookView.set(({ folded }) => ({ view, project, type, folded }));
  switchStage('book');
}

export function toggleFold(key: string): void {
  questBookView.set((book) => ({
    ...book,
    folded: book.folded.includes(key)
      ? book.folded.filter((other) => other !== key)
      : [...book.folded, key],
  }));
}
