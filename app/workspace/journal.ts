import { toDayKey } from '~/grammar/days';
import { journalDate, journalPath } from '~/grammar/places';

import { openScroll } from './tabs/tabs';

/** Opens the journal of a date, which may have no file yet, in the given group or the focused one. */
export const openJournal = (date: Date, group?: string): void =>
  openScroll(journalPath(date), group);

export const openTodayJournal = (): void => openJournal(new Date());

/** Whether the scroll is the journal of a day before today. */
export function isPastJournalDay(path: string): boolean {
  const date = journalDate(path);
  return date !== null && toDayKey(date) < toDayKey(new Date());
}
