import { addDays, toDayKey } from '~/grammar/days';
import type { PlacedSchedule } from '~/grammar/projects';
import { vaultQuests } from '~/notes/quests/placed-lines';

import { daysNear } from '../words/day-phrases';
import { isWithin } from '../words/when-moments';
import type { MoveReading } from '../words/when-phrases';
import { dayLabel, fallsOn } from './schedule-look';
import { findQuests, findSchedules } from './titled-lines';
import { ask, candidates, type WorkResult } from './work-results';

/** A plan that doesn't come again. */
export type DatedPlan = PlacedSchedule & { readonly date: string };

const isDated = (plan: PlacedSchedule): plan is DatedPlan =>
  plan.repeat === null && plan.date !== null;

/** The plan of that name that an order moves, or what there is to ask or tell instead. */
export function meantPlan(
  name: string,
  which: MoveReading['which'],
  now: number,
): DatedPlan | WorkResult {
  const { schedules, quests } = vaultQuests();
  const named = findSchedules(schedules, name, toDayKey(addDays(new Date(now), -1)));
  const [plan, ...others] = plansMeant(named, which);
  if (plan && others.length > 0) return candidates([plan, ...others]);
  if (plan) {
    return isDated(plan)
      ? plan
      : {
          why: `"${plan.title}" 는 반복 일정이라 대화에서 옮기지 않는다 — 캘린더에서 바꾸게 한다.`,
        };
  }
  // The calendar shows quests, too.
  const [quest] = named.length > 0 ? [] : findQuests(quests, name, 'done');
  if (quest) {
    return { why: `"${quest.title}" 는 일정이 아니라 퀘스트다 — 캘린더나 퀘스트에서 옮기게 한다.` };
  }
  const day = which.date === null ? '' : `${dayLabel(which.date)} `;
  return ask(`${day}"${name}" 일정을 찾지 못했다 — 어떤 일정인지 물어본다.`, 'which');
}

/** Of several plans of one name those that the message means: the one of "내일 팀 회의". */
function plansMeant(
  plans: readonly PlacedSchedule[],
  which: MoveReading['which'],
): readonly PlacedSchedule[] {
  const onDay = plans.filter((plan) => which.date === null || fallsOn(plan, which.date));
  const later = plans.filter(({ date }) => date && daysNear(which.open, date)[0] === date);
  // These may also be part of the name, as in "3월 결산 회의".
  return [
    ({ time }: PlacedSchedule) => time !== null && time === which.time,
    ({ date }: PlacedSchedule) => date !== null && isWithin(date, which),
  ].reduce(
    (left, fits) => (left.some(fits) ? left.filter(fits) : left),
    onDay.length > 0 ? onDay : later,
  );
}
