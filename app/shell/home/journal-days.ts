import { journalDate } from '~/grammar/places';
import { indexEntries } from '~/vault/note-index/note-index';

interface JournalDay {
  readonly path: string;
  readonly date: Date;
}

/** The journals of the days before this one's, newest first. */
export function journalsBefore(today: string, files: readonly string[]): readonly JournalDay[] {
  const end = journalDate(today)?.getTime() ?? 0;
  const days: JournalDay[] = [];
  for (const path of files) {
    const date = journalDate(path);
    if (date && date.getTime() < end) days.push({ path, date });
  }
  return days.sort((a, b) => b.date.getTime() - a.date.getTime());
}

interface QuestCounts {
  readonly done: number;
  readonly all: number;
}

/**
 * How many quest lines a journal has, as far as it is indexed. Screens that show it follow
 * `noteIndexState`.
 */
export function questCounts(path: string): QuestCounts {
  const quests = indexEntries().get(path)?.quests ?? [];
  return { done: quests.filter(({ status }) => status === 'done').length, all: quests.length };
}
