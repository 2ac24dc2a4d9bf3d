import { DravikError } from '../../engine/dravik-error';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface GanttModel extends DocumentTexts {
  readonly type: 'gantt';
  /** How the tasks' dates are written: "YYYY-MM-DD" and the like. */
  dateFormat: string;
  /** How the axis writes them: "%Y-%m-%d" and the like. */
  axisFormat: string;
  tickInterval: string;
  /** "off", or style declarations for the day's line. */
  todayMarker: string;
  /** Dates, names of weekdays and "weekends", in lower case. Included days are worked on although they are excluded. */
  readonly includes: Set<string>;
  readonly excludes: Set<string>;
  /** A task that ends on a date goes on through that day. */
  inclusiveEndDates: boolean;
  topAxis: boolean;
  /** "compact" lets tasks share rows. */
  displayMode: string;
  /** On which weekday a week of the axis begins. */
  weekday: string;
  /** The first of the two days of a weekend: "friday" or "saturday". */
  weekend: string;
  /** Where the tasks of a section may lead, by their ids. */
  readonly links: Map<string, string>;
  readonly tasks: GanttTask[];
  /** A later task takes over the id of an earlier one. */
  readonly byId: Map<string, GanttTask>;
  /** The section of the tasks to come. */
  section: string;
  unnamedTasks: number;
}

export interface GanttTask {
  readonly id: string;
  readonly title: string;
  readonly section: string;
  readonly tags: ReadonlySet<TaskTag>;
  /** As written: a date or "after" other tasks; without it the task follows the one before. */
  readonly start?: string | undefined;
  /** As written: a date, a duration or "until" other tasks. */
  readonly end: string;
  clickable: boolean;
}

const taskTags = ['active', 'done', 'crit', 'milestone', 'vert'] as const;
export type TaskTag = (typeof taskTags)[number];

export const newGanttModel = (): GanttModel => ({
  type: 'gantt',
  dateFormat: '',
  axisFormat: '',
  tickInterval: '',
  todayMarker: '',
  includes: new Set(),
  excludes: new Set(),
  inclusiveEndDates: false,
  topAxis: false,
  displayMode: '',
  weekday: '',
  weekend: 'saturday',
  links: new Map(),
  tasks: [],
  byId: new Map(),
  section: '',
  unnamedTasks: 0,
});

/** Adds the days that a list names, parted by blanks or commas. */
export function addDayNames(days: Set<string>, list: string): void {
  for (const day of list.toLowerCase().split(/[\s,]+/)) if (day) days.add(day);
}

/** `data` holds tags, then up to three fields: an id, a start and an end. */
export function addTask(model: GanttModel, title: string, data: string): void {
  const fields = data.split(',').map((field) => field.trim());
  const tags = new Set<TaskTag>();
  for (;;) {
    const tag = taskTags.find((name) => name === fields[0]);
    if (!tag) break;
    tags.add(tag);
    fields.shift();
  }
  if (fields.length > 3) {
    const rule = 'has too many fields. A task takes an id, a start, and an end or duration.';
    throw taskError(title, rule);
  }
  const end = fields.pop();
  if (end === undefined) throw taskError(title, 'needs a duration or an end date.');
  const start = fields.pop();
  const id = fields.pop() ?? `task${++model.unnamedTasks}`;
  const task: GanttTask = { id, title, section: model.section, tags, start, end, clickable: false };
  model.tasks.push(task);
  model.byId.set(id, task);
}

const taskError = (title: string, rule: string) =>
  new DravikError(`Task "${title.trim()}" ${rule}`, 'semantic', { type: 'gantt' });

/** What follows a click counts for tasks that are written already. */
export function addClick(model: GanttModel, ids: string, url: string | undefined): void {
  for (const id of ids.split(',')) {
    const task = model.byId.get(id);
    if (!task) continue;
    task.clickable = true;
    if (url !== undefined) model.links.set(id, sanitizeSourceUrl(url));
  }
}
