import { shownTitle } from '~/grammar/line-marks';

/** For rows that show by a colour alone that something is late. */
export const lateWord = '기한 지남';

export type SaidPart = string | false | null;

/** The name of a row for those who listen: its title, then what else stands there. */
export const readAloud = (title: string, parts: readonly SaidPart[]): string =>
  [shownTitle(title), ...parts.filter(Boolean)].join(', ');
