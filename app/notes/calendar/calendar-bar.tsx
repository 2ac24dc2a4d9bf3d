import { parseDayKey, toDayKey } from '~/grammar/days';
import { useAnnounced } from '~/ui/announce';
import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';

import { ReadingVault } from '../reading-vault';
import { calendarView } from './calendar-choice';
import type { CalendarHands } from './calendar-item';
import { daysTitle, isSameMonth, shownDays, turnPage, type CalendarMode } from './shown-days';

const modes = [
  { id: 'week', name: '주' },
  { id: 'month', name: '월' },
] as const;

interface CalendarBarProps {
  readonly title: string;
  readonly mode: CalendarMode;
  readonly cursor: Date;
  readonly hands: CalendarHands;
  readonly ready: boolean;
  /** Why the last change was not made. */
  readonly error: string;
  /** Shows another day; null for today. */
  readonly onDay: (day: string | null) => void;
}

/** What is shown, and the ways to other days. */
export function CalendarBar(props: CalendarBarProps) {
  const { title, mode, cursor, hands, ready, error, onDay } = props;
  const { today } = hands;
  const showsToday =
    mode === 'month'
      ? isSameMonth(cursor, parseDayKey(today))
      : shownDays(mode, cursor).some((date) => toDayKey(date) === today);
  const range = daysTitle(mode, cursor);
  const told = useAnnounced<HTMLHeadingElement>(range);
  const turn = (way: -1 | 1) => () => onDay(toDayKey(turnPage(mode, cursor, way)));
  // "오늘" goes when it is pressed.
  const bar = useKeptFocus<HTMLElement>('.vk-cal-step button');
  return (
    <header ref={bar} className="vk-stage-head">
      <h1>{title}</h1>
      <span className="vk-cal-step">
        <button
          type="button"
          className="vk-button is-icon"
          title="이전"
          aria-label="이전"
          onClick={turn(-1)}
        >
          <Icon id="chevronLeft" />
        </button>
        <button
          type="button"
          className="vk-button is-icon"
          title="다음"
          aria-label="다음"
          onClick={turn(1)}
        >
          <Icon id="chevronRight" />
        </button>
      </span>
      <h2 ref={told} className="vk-cal-range">
        {range}
      </h2>
      {!showsToday && (
        <button type="button" className="vk-button" onClick={() => onDay(null)}>
          오늘
        </button>
      )}
      {!ready && <ReadingVault />}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
      {mode === 'agenda' ? (
        <button
          type="button"
          className="vk-button is-icon"
          aria-label="오늘에 일정 추가"
          onClick={({ clientX, clientY }) => hands.compose(today, { x: clientX, y: clientY })}
        >
          <Icon id="plus" />
        </button>
      ) : (
        <div className="vk-choice" role="tablist" aria-label="캘린더 보기">
          {modes.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              role="tab"
              aria-selected={id === mode}
              onClick={() => calendarView.set((view) => ({ ...view, mode: id }))}
            >
              {name}
            </button>
          ))}
        </div>
      )}
    </header>
  );
}
