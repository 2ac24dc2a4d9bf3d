import { placeQuest } from '~/grammar/projects';
import { parseQuests, parseSchedules } from '~/grammar/quest-lines';

import type { CalendarLine } from './occurrences';

/** For tests: the quests and plans of a scroll of the year 2025. */
export function linesOf(text: string): CalendarLine[] {
  const path = '일정.md';
  const now = new Date(2025, 9, 28);
  return [...parseQuests(text), ...parseSchedules(text)].map((item) =>
    Object.assign({}, item, placeQuest(item, path, [], now)),
  );
}
