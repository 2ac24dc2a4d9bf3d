import './journal-header.css';
import { addDays, toDayKey, weekdayLetters } from '~/grammar/days';
import { Icon } from '~/ui/icon';
import { useNow } from '~/ui/relative-time';
import { openJournal } from '~/workspace/journal';

/** The day of a journal, with the ways to the days beside it. */
export function JournalHeader({ date, group }: { date: Date; group: string }) {
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  const weekday = weekdayLetters[date.getDay()];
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
      <h2 aria-live="polite">{`${year}년 ${month}월 ${day}일 ${weekday}요일`}</h2>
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
