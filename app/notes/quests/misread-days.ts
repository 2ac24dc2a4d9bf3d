import { dayName, parseDayKey, toDayKey } from '~/grammar/days';
import { parseQuestMarks } from '~/grammar/line-marks';
import { questDueDate } from '~/grammar/quest-dates';

/**
 * What the user should know of the days in a quest that was just written into a scroll: a word that means
 * none, and a day that fell into another year. Empty when all is as anybody would expect.
 */
export function tellMisreadDays(text: string, path: string, now: Date): string {
  const marks = parseQuestMarks(text);
  const date = questDueDate(marks, path, now);
  const day = date === null ? null : parseDayKey(date);
  // The 30th of February is none, either.
  const isNoDay = day !== null && toDayKey(day) !== date;
  const [written] = isNoDay ? (/(?<!\S)%\S+/.exec(text) ?? []) : [];
  const unread = written ?? /(?<!\S)%\S+/.exec(marks.title)?.[0];
  if (unread !== undefined) return `날짜로 읽지 못한 말이 있어요: ${unread}`;
  const isOtherYear =
    day !== null && marks.due?.y === null && day.getFullYear() !== now.getFullYear();
  return isOtherYear ? `날짜는 ${day.getFullYear()}년 ${dayName(day)}이에요` : '';
}
