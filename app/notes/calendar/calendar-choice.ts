import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { projectTitle, type ProjectInfo, type QuestPlacement } from '~/grammar/projects';

/** Which lines the calendar shows. */
export type CalendarScope =
  | { readonly kind: 'all' | 'inbox' | 'archive' }
  | { readonly kind: 'project'; readonly project: string; readonly type: string | null };

interface CalendarChoice {
  readonly scope: CalendarScope;
  readonly mode: 'week' | 'month';
}

const everything: CalendarScope = { kind: 'all' };

/** How the user looks at the calendar on this device. */
export const calendarView = createStore<CalendarChoice>(
  { scope: everything, mode: 'week' },
  { key: 'vesk-calendar-v1', restore: restoreChoice },
);

function restoreChoice(saved: unknown): CalendarChoice {
  const { scope, mode } = fieldsOf(saved);
  return { scope: restoreScope(scope), mode: mode === 'month' ? mode : 'week' };
}

function restoreScope(saved: unknown): CalendarScope {
  const { kind, project, type } = fieldsOf(saved);
  if (kind === 'inbox' || kind === 'archive') return { kind };
  if (kind !== 'project' || typeof project !== 'string') return everything;
  return { kind, project, type: typeof type === 'string' ? type : null };
}

/** For screens: the chosen scope; all, when its project is not in this vault. */
export function useCalendarScope(projects: readonly ProjectInfo[]): CalendarScope {
  const scope = calendarView.use((view) => view.scope);
  const isHere = scope.kind !== 'project' || projects.some(({ name }) => name === scope.project);
  return isHere ? scope : everything;
}

export const scopeEquals = (a: CalendarScope, b: CalendarScope): boolean =>
  a.kind === 'project' && b.kind === 'project'
    ? a.project === b.project && a.type === b.type
    : a.kind === b.kind;

const scopeNames = { all: '전체', inbox: 'Inbox', archive: '보관함' } as const;

export function scopeTitle(scope: CalendarScope): string {
  if (scope.kind !== 'project') return scopeNames[scope.kind];
  return projectTitle(scope.project, scope.type);
}

export function inCalendarScope(scope: CalendarScope, item: QuestPlacement): boolean {
  if (scope.kind === 'archive' || item.archived) return scope.kind === 'archive' && item.archived;
  if (scope.kind !== 'project') return scope.kind === 'all' || item.project === null;
  return item.project === scope.project && (scope.type === null || item.type === scope.type);
}

interface CalendarJump {
  /** Rises with each request. */
  readonly n: number;
  /** "YYYY-MM-DD", empty before the first request. */
  readonly day: string;
  /** Asks for the name of a new plan, too. */
  readonly compose: boolean;
}

export const calendarJump = createStore<CalendarJump>({ n: 0, day: '', compose: false });

/** Shows a day in the calendar, now or when it is next opened. */
export function openCalendarDay(day: string, compose = false): void {
  calendarJump.set(({ n }) => ({ n: n + 1, day, compose }));
}
