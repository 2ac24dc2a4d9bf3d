import { DravikError } from '../../engine/dravik-error';
import { addDays, localTime, startOfDay, weekdayNames } from './calendar';
import { formatDate } from './date-format';
import { parseDate } from './date-reader';
import { addDuration, parseDuration } from './duration';
import type { GanttModel, GanttTask } from './model';

/** A task and its times, as far as they are known: tasks that wait for each other get none. */
export interface ScheduledTask {
  readonly task: GanttTask;
  readonly startTime?: number;
  /** When the tasks that wait for it may begin. */
  readonly endTime?: number;
  /** Where its bar ends: excluded days right before `endTime` don't belong to it. */
  readonly renderEndTime?: number;
}

interface PlannedTask extends ScheduledTask {
  startTime?: number;
  endTime?: number;
  renderEndTime?: number;
  /** The tasks that "after" and "until" name. */
  after?: readonly PlannedTask[] | undefined;
  until?: readonly PlannedTask[] | undefined;
}

const mostWork = 400_000_000;
const mostExcludedDays = 10_000;
const mostYears = 10_000;

/** Finds out when the tasks of a chart begin and end, seen from a time. */
export class GanttSchedule {
  readonly tasks: readonly ScheduledTask[];
  readonly #model: GanttModel;
  readonly #now: number;
  readonly #excludedWeekdays: readonly boolean[];
  /** Days are excluded or included one by one. */
  readonly #namesDays: boolean;
  #work = 0;
  /** How many times are known. */
  #known = 0;

  constructor(model: GanttModel, now: number) {
    this.#model = model;
    this.#now = now;
    const { includes, excludes, weekend } = model;
    const names = weekdayNames.map((name) => name.toLowerCase());
    const weekendStart = names.indexOf(weekend);
    const isWeekend = (day: number) => day === weekendStart || day === (weekendStart + 1) % 7;
    this.#excludedWeekdays = names.map(
      (name, day) => excludes.has(name) || (excludes.has('weekends') && isWeekend(day)),
    );
    this.#namesDays =
      includes.size > 0 || [...excludes].some((day) => day !== 'weekends' && !names.includes(day));
    this.tasks = this.#schedule();
  }

  /** Whether nobody works on that day. */
  isInvalidDate(day: number): boolean {
    const isExcluded = this.#excludedWeekdays[new Date(day).getDay()] ?? false;
    if (!this.#namesDays) return isExcluded;
    const { includes, excludes, dateFormat } = this.#model;
    this.#spend(600 + 8 * dateFormat.length);
    const names = [formatDate(day, 'YYYY-MM-DD'), formatDate(day, dateFormat)?.toLowerCase()];
    const isIn = (days: ReadonlySet<string>) => names.some((name) => name && days.has(name));
    return !isIn(includes) && (isExcluded || isIn(excludes));
  }

  /** A source that makes this much work was not written to be read. */
  #spend(units: number): void {
    this.#work += units;
    if (this.#work <= mostWork) return;
    const message = 'The gantt chart takes too much work to schedule.';
    throw new DravikError(message, 'limit', { type: 'gantt' });
  }

  /** Goes through the tasks until none gets a time any more: they may name others that are written further down. */
  #schedule(): readonly ScheduledTask[] {
    const tasks = this.#connectedTasks();
    let waiting: readonly (readonly [number, PlannedTask])[] = [...tasks.entries()];
    let knownBefore = -1;
    while (this.#known > knownBefore) {
      knownBefore = this.#known;
      waiting = waiting.filter(([index, planned]) => !this.#plan(planned, tasks[index - 1]));
    }
    return tasks;
  }

  #connectedTasks(): readonly PlannedTask[] {
    const { tasks, byId } = this.#model;
    const planned = new Map<GanttTask, PlannedTask>(tasks.map((task) => [task, { task }]));
    const named = (keyword: string, text = '') => {
      const ids = new RegExp(`^${keyword}\\s+(.*)`).exec(text)?.[1]?.split(/\s+/);
      return (
        ids &&
        [...new Set(ids)].flatMap((id) => {
          const task = byId.get(id);
          return (task && planned.get(task)) ?? [];
        })
      );
    };
    for (const each of planned.values()) {
      each.after = named('after', each.task.start);
      each.until = named('until', each.task.end);
    }
    return [...planned.values()];
  }

  /** Returns whether all is known of the task now. */
  #plan(planned: PlannedTask, previous: PlannedTask | undefined): boolean {
    if (planned.startTime === undefined) {
      const start = this.#startOf(planned, previous);
      if (start === undefined) return false;
      planned.startTime = start;
      this.#known++;
    }
    const end = this.#endOf(planned, planned.startTime);
    if (end === undefined) return false;
    planned.endTime = end;
    this.#known++;
    const { excludes } = this.#model;
    if (excludes.size > 0 && isoTime(planned.task.end) === undefined) {
      this.#skipExcludedDays(planned, planned.startTime, end);
    }
    return true;
  }

  #startOf({ task, after }: PlannedTask, previous: PlannedTask | undefined): number | undefined {
    if (after) return this.#all(after, 'endTime', Math.max);
    if (task.start === undefined) return previous ? previous.endTime : startOfDay(this.#now);
    return this.#readStart(task.start);
  }

  #endOf({ task, until }: PlannedTask, start: number): number | undefined {
    if (until) return this.#all(until, 'startTime', Math.min);
    const date = this.#readDate(task.end) ?? isoTime(task.end);
    const duration = parseDuration(task.end);
    let end = start;
    if (date !== undefined) end = this.#model.inclusiveEndDates ? addDays(date, 1) : date;
    else if (duration) end = addDuration(start, duration);
    return Number.isNaN(end) ? start : end;
  }

  /** The latest or the earliest time of some tasks, once all have theirs. */
  #all(
    tasks: readonly PlannedTask[],
    field: 'startTime' | 'endTime',
    pick: (...times: readonly number[]) => number,
  ): number | undefined {
    if (tasks.length === 0) return startOfDay(this.#now);
    const times = tasks.flatMap((planned) => planned[field] ?? []);
    return times.length < tasks.length ? undefined : pick(...times);
  }

  #readDate(text: string): number | undefined {
    const { dateFormat } = this.#model;
    this.#spend((dateFormat.length + 1) * (text.length + 1));
    return parseDate(text, dateFormat, this.#now);
  }

  #readStart(text: string): number {
    const { dateFormat } = this.#model;
    const isCount = /^x$/i.test(dateFormat) && /^\d+$/.test(text);
    const time = isCount
      ? Number(text) * (dateFormat === 'X' ? 1000 : 1)
      : (this.#readDate(text) ?? isoTime(text) ?? Date.parse(text));
    if (Math.abs(new Date(time).getFullYear()) <= mostYears) return time;
    throw new DravikError(`Invalid date:${text}`, 'semantic', { type: 'gantt' });
  }

  /** Each excluded day within a task, its first one apart, moves its end to the next day. */
  #skipExcludedDays(planned: PlannedTask, start: number, workEnd: number): void {
    const limit = addDays(workEnd, mostExcludedDays);
    let end = workEnd;
    let wasExcluded = false;
    for (let day = addDays(start, 1); day <= end; day = addDays(day, 1)) {
      this.#spend(400);
      if (!wasExcluded) planned.renderEndTime = end;
      wasExcluded = this.isInvalidDate(day);
      if (wasExcluded) end = addDays(end, 1);
      if (end > limit) {
        const message =
          'Failed to find a valid date that was not excluded by `excludes` after 10,000 iterations.';
        throw new DravikError(message, 'semantic', { type: 'gantt' });
      }
    }
    planned.endTime = end;
  }
}

/** A day as "2024-01-31" begins at midnight here, however a chart writes its dates; NaN when there is no such day. */
function isoTime(text: string): number | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  if (year === undefined) return undefined;
  const time = localTime(Number(year), Number(month) - 1, Number(day));
  return formatDate(time, 'YYYY-MM-DD') === text ? time : NaN;
}
