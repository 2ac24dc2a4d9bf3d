import { expect, it } from 'vitest';

import { formatDate } from './date-format';
import { parseGantt } from './parser';
import { GanttSchedule } from './schedule';

const now = new Date(2024, 0, 10, 15).getTime();
const day = (time: number | undefined) => time && formatDate(time, 'MM-DD');

/** Each task with its start and end, and the end of its bar where that is another one. */
function times(...lines: readonly string[]): readonly string[] {
  const text = `gantt\n${lines.join('\n')}\n`;
  const { tasks } = new GanttSchedule(parseGantt(text, new Map(), undefined), now);
  return tasks.map(({ task, startTime, endTime, renderEndTime = endTime }) =>
    [
      task.title.trim(),
      day(startTime) ?? '?',
      day(endTime) ?? '?',
      ...(renderEndTime === endTime ? [] : [day(renderEndTime)]),
    ].join(' '),
  );
}

const iso = 'dateFormat YYYY-MM-DD';

it('puts tasks after each other', () => {
  expect(
    times(iso, '오늘 :2d', '설계 :a1, 2024-01-01, 3d', '개발 :after a1, 2d', '검수 :1d'),
  ).toEqual(['오늘 01-10 01-12', '설계 01-01 01-04', '개발 01-04 01-06', '검수 01-06 01-07']);
});

it('waits for all tasks that are named, wherever they are written', () => {
  expect(
    times(
      iso,
      '설계 :a, 2024-01-01, 5d',
      '검수 :c, after a 개발, 1d',
      '보고 :until 검사',
      '개발 :개발, 2024-01-01, 10d',
      '검사 :검사, after c, 1d',
      '홀로 :after nobody, 1d',
    ),
  ).toEqual([
    '설계 01-01 01-06',
    '검수 01-11 01-12',
    '보고 01-12 01-12',
    '개발 01-01 01-11',
    '검사 01-12 01-13',
    '홀로 01-10 01-11',
  ]);
});

it('gives tasks that wait for each other no times', () => {
  expect(times(iso, 'a :a, after b, 1d', 'b :b, after a, 1d', 'c :1d')).toEqual([
    'a ? ?',
    'b ? ?',
    'c ? ?',
  ]);
});

it('reads ISO dates at both ends, whatever the format is', () => {
  const dates = 'a :2024-01-05, 2024-01-07';
  for (const format of ['', 'dateFormat DD.MM.YYYY', iso]) {
    const [task] = new GanttSchedule(
      parseGantt(`gantt\n${format}\n${dates}\n`, new Map(), undefined),
      now,
    ).tasks;
    expect(task).toMatchObject({
      startTime: new Date(2024, 0, 5).getTime(),
      endTime: new Date(2024, 0, 7).getTime(),
    });
  }
  expect(times(iso, 'inclusiveEndDates', dates, 'b :2024-01-05, 2024-02-30')).toEqual([
    'a 01-05 01-08',
    'b 01-05 01-05',
  ]);
});

it.each([
  ['weekends', 'a :2024-01-05, 2d', 'a 01-05 01-09'],
  ['weekends', 'a :2024-01-01, 5d', 'a 01-01 01-08 01-06'],
  ['weekends', 'a :2024-01-01, 2024-01-06', 'a 01-01 01-06'],
  ['weekends\nweekend friday', 'a :2024-01-04, 2d', 'a 01-04 01-08'],
  ['weekends\nincludes 2024-01-06', 'a :2024-01-05, 2d', 'a 01-05 01-08 01-07'],
  ['Monday, 2024-01-02', 'a :2023-12-31, 2d', 'a 12-31 01-04'],
  ['2024-01-02\ndateFormat DD/MM/YYYY', 'a :01/01/2024, 2d', 'a 01-01 01-04'],
])('without %j %j is %j', (excludes, task, result) => {
  expect(times(iso, `excludes ${excludes}`, task)).toEqual([result]);
});

it.each([
  ['excludes weekends monday tuesday wednesday thursday friday', 'a :2024-01-01, 2d', /^Failed to/],
  ['', 'a :2024-02-30, 2d', /^Invalid date:2024-02-30$/],
  ['', 'a :b, 2d', /^Invalid date:b$/],
  [`excludes 2020-01-01`, 'a :2024-01-01, 9999y', /^The gantt chart takes too much work/],
])('%s refuses %j', (setting, task, message) => {
  expect(() => times(iso, setting, task)).toThrow(message);
});
