import { dayName, weekdayLetters } from '~/grammar/days';

import { AddPlan } from './add-plan';
import { CalendarItem, type CalendarHands } from './calendar-item';
import type { ShownDay } from './shown-days';

import './agenda.css';

interface AgendaProps {
  readonly days: readonly ShownDay[];
  readonly ready: boolean;
  readonly hands: CalendarHands;
}

/** Two weeks as a list, for narrow screens. Days without anything are left out, today stays. */
export function Agenda({ days, ready, hands }: AgendaProps) {
  return (
    <div className="vk-cal-agenda">
      {ready && days.every(({ occurrences }) => occurrences.length === 0) && (
        <p className="vk-empty">
          이 2주에는 일정이 없어요. +&nbsp;로 넣거나 스크롤에 <b>%날짜</b>를 붙여요.
        </p>
      )}
      {days
        .filter(({ day, occurrences }) => occurrences.length > 0 || day === hands.today)
        .map((shown) => (
          <section key={shown.day} className={shown.day === hands.today ? 'is-today' : undefined}>
            <header>
              <h2>
                {dayName(shown.date)} {weekdayLetters[shown.date.getDay()]}
              </h2>
              <AddPlan to={shown} hands={hands} />
            </header>
            {shown.occurrences.map((one) => (
              <CalendarItem key={one.key} one={one} hands={hands} timed />
            ))}
          </section>
        ))}
    </div>
  );
}
