import { useLayoutEffect, useRef } from 'react';

import { minutesToClock, minutesToEndClock, weekdayLetters } from '~/grammar/days';
import { useNow } from '~/ui/relative-time';

import { AddPlan } from './add-plan';
import { calendarDrag } from './calendar-drag';
import { CalendarItem, type CalendarHands } from './calendar-item';
import type { ComposePlace } from './compose';
import { DayCell } from './day-cell';
import { dragGhost } from './drag-edit';
import { isTimed } from './occurrences';
import { overlapColumns } from './overlap-columns';
import type { ShownDay } from './shown-days';

import './week.css';

interface WeekProps {
  readonly days: readonly ShownDay[];
  readonly hands: CalendarHands;
  /** The time of the plan whose name is being written. */
  readonly planned: ComposePlace | null;
  readonly onDay: (day: string) => void;
}

/** Seven days beside each other, hour by hour. */
export function Week({ days, hands, planned, onDay }: WeekProps) {
  const hours = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The morning stands near the top.
    const grid = hours.current;
    if (grid) grid.scrollTop = (grid.scrollHeight / 24) * 7 - 8;
  }, []);
  return (
    <>
      <div className="vk-cal-head">
        <span />
        {days.map(({ date, day }) => (
          <button
            key={day}
            type="button"
            className={day === hands.today ? 'is-today' : undefined}
            aria-current={day === hands.today ? 'date' : undefined}
            onClick={() => onDay(day)}
          >
            {weekdayLetters[date.getDay()]} <b>{date.getDate()}</b>
          </button>
        ))}
      </div>
      <div className="vk-cal-all">
        <small>종일</small>
        {days.map((shown) => (
          <DayCell key={shown.day} shown={shown} zone="allday" hands={hands}>
            {shown.occurrences
              .filter((one) => !isTimed(one))
              .map((one) => (
                <CalendarItem key={one.key} one={one} hands={hands} />
              ))}
            <AddPlan to={shown} hands={hands} quiet />
          </DayCell>
        ))}
      </div>
      <div ref={hours} className="vk-cal-grid" tabIndex={0} role="group" aria-label="시간표">
        <div className="vk-cal-hours" aria-hidden>
          {Array.from({ length: 23 }, (_, hour) => (
            <span key={hour}>{hour + 1}:00</span>
          ))}
        </div>
        {days.map((shown) => (
          <DayCell key={shown.day} shown={shown} zone="grid" hands={hands} className="vk-cal-col">
            {overlapColumns(shown.occurrences).map((place) => (
              <CalendarItem key={place.item.key} one={place.item} place={place} hands={hands} />
            ))}
            <Ghost day={shown.day} planned={planned?.day === shown.day ? planned : null} />
            {shown.day === hands.today && <NowLine />}
          </DayCell>
        ))}
      </div>
    </>
  );
}

interface GhostProps {
  readonly day: string;
  readonly planned: ComposePlace | null;
}

/** Where the dragged or new thing will lie. */
function Ghost({ day, planned }: GhostProps) {
  const drag = calendarDrag.use((held) => (held?.target?.day === day ? held : null));
  const { start = null, end = null } = dragGhost(drag, day) ?? planned ?? {};
  if (start === null || end === null) return null;
  return (
    <div className="vk-cal-ghost" style={{ '--from': start, '--to': end }}>
      {minutesToClock(start)} – {minutesToEndClock(end)}
    </div>
  );
}

function NowLine() {
  const now = new Date(useNow());
  return <i className="vk-cal-now" style={{ '--from': now.getHours() * 60 + now.getMinutes() }} />;
}
