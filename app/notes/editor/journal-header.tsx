import './journal-header.css';
import { addDays, dayName, toDayKey, weekdayLetters } from '~/grammar/days';
import { useAnnounced } from '~/ui/announce';
import { Icon } from '~/ui/icon';
import { useNow } from '~/ui/relative-time';
import { openJournal } from '~/workspace/journal';

/** The day of a journal, with the ways to the days beside it. */
export function JournalHeader({ date, group }: { date: Date; group: string }) {
  const day = `${date.getFullYear()}년 ${dayName(date)} ${weekdayLetters[date.getDay()]}요일`;
  const told = useAnnounced<HTMLHeadingElement>(day);
  const isToday = toDayKey(date) === toDayKey(useNow());
  return (
    <header className="vk-journal-head">
      <button
        className="vk-button is-icon"
        title="이전 날"
        aria-label="이전 날"
        onClick={() => openJournal(addDays(date, -1), group)}
      >
        <Icon id="chevronLeft" />
      </button>
      <h2 ref={told}>{day}</h2>
      <button
        className="vk-button is-icon"
        title="다음 날"
        aria-label="다음 날"
        onClick={() => openJournal(addDays(date, 1), group)}
      >
        <Icon id="chevronRight" />
      </button>
      {!isToday && (
        <button className="vk-button" onClick={() => openJournal(new Date(), group)}>
          오늘
        </button>
      )}
    </header>
  );
}
