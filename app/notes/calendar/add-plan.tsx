import { dayName } from '~/grammar/days';
import { Icon } from '~/ui/icon';

import type { CalendarHands } from './calendar-item';
import type { ShownDay } from './shown-days';

interface AddPlanProps {
  readonly to: ShownDay;
  readonly hands: CalendarHands;
  /** Shows itself to the keyboard only: with a pointer the day itself is pressed. */
  readonly quiet?: boolean;
}

/** Begins a new plan for a whole day. */
export function AddPlan({ to, hands, quiet = false }: AddPlanProps) {
  return (
    <button
      type="button"
      className={`vk-button is-icon${quiet ? ' vk-cal-add' : ''}`}
      aria-label={`${dayName(to.date)}에 일정 추가`}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        const { left, bottom } = event.currentTarget.getBoundingClientRect();
        hands.compose(to.day, { x: left, y: bottom });
      }}
    >
      <Icon id="plus" />
    </button>
  );
}
