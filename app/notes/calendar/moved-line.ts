import { storeHolds } from '~/base/patience';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';

import type { DateChange } from '../quests/line-dates';
import { rescheduleQuest } from '../quests/quest-writers';
import type { CalendarLine } from './occurrences';

/** How long the index may take to read a changed scroll. */
const longestReading = 2_000;

/**
 * Gives a line other days and times, and resolves when the lists know them: what was dropped stays
 * where it is until then, and doesn't jump back.
 */
export async function moveLine(item: CalendarLine, change: DateChange): Promise<void> {
  const { path } = item;
  const before = indexEntry(path);
  await rescheduleQuest(item, change);
  await storeHolds(noteIndexState, () => indexEntry(path) !== before, longestReading);
}
