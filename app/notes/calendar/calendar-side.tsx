import { SidePanel } from '~/ui/side-panel';
import { switchStage } from '~/workspace/stage-switch';

import { useProjectOrder, useProjectThreads } from '../project-threads';
import { useQuests } from '../quests/placed-lines';
import {
  calendarView,
  scopeEquals,
  scopeTitle,
  useCalendarScope,
  type CalendarScope,
} from './calendar-choice';

import '../planning.css';

/** Chooses whose days the calendar shows. */
export function CalendarSidebar() {
  const { projects } = useQuests();
  const ordered = useProjectOrder(projects);
  const threads = useProjectThreads(ordered);
  const current = useCalendarScope(projects);
  const row = (scope: CalendarScope, name = scopeTitle(scope)) => {
    const isType = scope.kind === 'project' && scope.type !== null;
    return (
      <button
        key={scopeTitle(scope)}
        type="button"
        className={`vk-row${scope.kind === 'project' && !isType ? ' vk-side-project' : ''}`}
        style={{ '--d': isType ? 1 : 0 }}
        aria-current={scopeEquals(scope, current) ? 'page' : undefined}
        onClick={() => choose(scope)}
      >
        <span>{name}</span>
      </button>
    );
  };
  return (
    <SidePanel title="캘린더">
      <div className="vk-side-list vk-side-projects">
        {row({ kind: 'all' })}
        {row({ kind: 'inbox' })}
        {ordered
          .filter(({ archived }) => !archived)
          .map(({ name: project, types }) => (
            <section key={project} data-thread={threads.get(project)}>
              {row({ kind: 'project', project, type: null })}
              {types.map((type) => row({ kind: 'project', project, type }, type))}
            </section>
          ))}
        {row({ kind: 'archive' })}
      </div>
    </SidePanel>
  );
}

/** Shows the scope, and the calendar where a scroll took its place. */
function choose(scope: CalendarScope): void {
  calendarView.set((view) => ({ ...view, scope }));
  switchStage('calendar');
}
