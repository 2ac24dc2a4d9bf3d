import type { ReactNode } from 'react';

import { dayName } from '~/grammar/days';

import { calendarDrag, pointTarget } from './calendar-drag';
import type { CalendarHands } from './calendar-item';
import type { CalendarZone } from './drag-edit';
import type { ShownDay } from './shown-days';

interface DayCellProps {
  readonly shown: ShownDay;
  readonly zone: CalendarZone;
  readonly hands: CalendarHands;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A place of the calendar that stands for a day: pressed it begins a plan, and things are dropped on it. */
export function DayCell({ shown, zone, hands, className = '', children }: DayCellProps) {
  const { day, date } = shown;
  const isAimedAt = calendarDrag.use(
    (drag) => drag?.kind === 'move' && drag.target?.day === day && drag.target.zone === zone,
  );
  const states = [className, day === hands.today && 'is-today', isAimedAt && 'is-drop-into'];
  return (
    <div
      className={states.filter(Boolean).join(' ')}
      role="group"
      aria-label={dayName(date)}
      data-cal-day={day}
      data-zone={zone}
      onPointerDown={(event) => hands.hold?.(event, { kind: 'create', item: null, from: null })}
      onClick={({ clientX: x, clientY: y }) => hands.compose(day, { x, y }, pointTarget(x, y)?.min)}
    >
      {children}
    </div>
  );
}
