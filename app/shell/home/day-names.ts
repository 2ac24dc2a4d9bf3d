import { weekdayLetters } from '~/grammar/days';

/** "11월 4일". */
export const dayName = (date: Date): string => `${date.getMonth() + 1}월 ${date.getDate()}일`;

/** The weekday as one letter, "수". */
export const shortWeekday = (date: Date): string => weekdayLetters[date.getDay()] ?? '';

/** "수요일". */
export const longWeekday = (date: Date): string => `${shortWeekday(date)}요일`;
