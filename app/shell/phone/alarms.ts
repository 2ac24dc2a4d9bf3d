import { addDays, minutesToClock, parseDayKey } from '~/grammar/days';
import { plainTitle } from '~/grammar/line-marks';
import { dayOccurrences, isTimed, type CalendarLine } from '~/notes/calendar/occurrences';

import { phoneFeed } from './phone-feed';
import { followPlannedLines } from './planned-lines';

/** What the phone rings for. */
interface PhoneAlarm {
  readonly id: string;
  /** In ms. */
  readonly at: number;
  readonly title: string;
  readonly text: string;
}

const days = 7;
const mostAlarms = 64;

/** The next alarms of the coming week. What somebody else does, or is done, rings for nobody. */
export function phoneAlarmItems(lines: readonly CalendarLine[], now: Date): readonly PhoneAlarm[] {
  const live = lines.filter(
    (line) => !line.archived && !('assignee' in line && line.assignee !== null),
  );
  return Array.from({ length: days }, (_day, count) => dayOccurrences(live, addDays(now, count)))
    .flat()
    .filter(isTimed)
    .filter(({ continues, status }) => !continues && status !== 'done')
    .map(({ day, start, source }) => {
      const { title, raw, endTime, project, type } = source;
      // As it was written: what goes on after midnight ends at "02:00", not with its first day.
      const clocks = [minutesToClock(start), ...(endTime === null ? [] : [endTime])];
      const place = [project, type].filter((name) => name !== null).join('/');
      return {
        // The `lastingKey` is another one after the next start.
        id: `${source.key}@${day}`,
        at: parseDayKey(day).setHours(0, start),
        title: plainTitle(title) || raw.trim(),
        text: [clocks.join('–'), ...(project === null ? [] : [place])].join(' · '),
      };
    })
    .filter(({ at }) => at > now.getTime())
    .sort((a, b) => a.at - b.at || a.id.localeCompare(b.id))
    .slice(0, mostAlarms);
}

/** Lets the phone ring for what begins at a time. */
export function startPhoneAlarms(): () => void {
  const send = phoneFeed('alarms');
  return followPlannedLines((lines, now) => void send({ alarms: phoneAlarmItems(lines, now) }));
}
