import { useMemo } from 'react';

import { useProjectOrder, useProjectThreads } from '../project-threads';
import { useQuests } from '../quests/placed-lines';
import { isOpenQuest, trayOrder } from '../quests/quest-order';
import { inCalendarScope, scopeTitle, useCalendarScope } from './calendar-choice';
import { CalendarView } from './calendar-view';

import '../planning.css';

/** The quests and plans of the vault by day. */
export function CalendarPage() {
  const { projects, quests, schedules } = useQuests();
  const scope = useCalendarScope(projects);
  const threads = useProjectThreads(useProjectOrder(projects));
  const items = useMemo(
    () => [...quests, ...schedules].filter((item) => inCalendarScope(scope, item)),
    [quests, schedules, scope],
  );
  const tray = useMemo(
    () =>
      quests
        .filter((quest) => quest.date === null && quest.repeat === null && isOpenQuest(quest))
        .filter((quest) => inCalendarScope(scope, quest))
        .sort(trayOrder),
    [quests, scope],
  );
  return (
    <div className="vk-cal">
      <CalendarView title={scopeTitle(scope)} items={items} tray={tray} threads={threads} />
    </div>
  );
}
