import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const now = new Date(2024, 0, 3).getTime();
const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, now, ...options });
const iso = 'gantt\ndateFormat YYYY-MM-DD\n';

/** Left, top and width of each bar, by its task. */
const barsIn = (svg: string) =>
  Object.fromEntries(
    svg.split('<g class="dravik-task').flatMap((task) => {
      const id = /data-id="([^"]*)"/.exec(task)?.[1] ?? '';
      const bar = /<rect x="([^"]*)" y="([^"]*)" width="([^"]*)" height="24"/.exec(task);
      return bar ? [[id, bar.slice(1).map(Number)]] : [];
    }),
  );
const texts = (svg: string) => Array.from(svg.matchAll(/<text[^>]*>([^<]+)/g), ([, text]) => text);

it('draws bars in the rows of their sections, over the days', () => {
  const { svg, width, height } = draw(
    `${iso}title 계획\nsection 하나\n가 :a, 2024-01-01, 2d\n나 :b, after a, 2d\nsection 둘\n다 :c, after b, 4d`,
  );
  const { a = [], b = [], c = [] } = barsIn(svg);
  const [left = 0, top = 0, length = 0] = a;
  expect(b).toEqual([left + length, top + 30, length]);
  expect(c).toEqual([left + 2 * length, top + 60, 2 * length]);
  expect(svg.match(/class="dravik-section /g)).toHaveLength(2);
  expect([width, height]).toEqual([800, 8 + 40 + 3 * 30 + 21 + 8]);
  expect(texts(svg)).toEqual(expect.arrayContaining(['가', '하나', '2024-01-01']));
  expect(svg).toContain('dravik-today');
});

it('lets the tasks of a compact section share rows, unless one would cover another', () => {
  const compact = `---\ndisplayMode: compact\n---\n${iso}`;
  const tasks = 'a :a, 2024-01-01, 2d\nb :b, 2024-01-03, 2d\nc :c, 2024-01-02, 2d';
  const rows = (svg: string) => Object.values(barsIn(svg)).map(([, top = 0]) => (top - 11) / 30);
  expect(rows(draw(compact + tasks).svg)).toEqual([0, 0, 1]);
  const long = tasks.replace('a :', `${'아주 '.repeat(15)}긴 이름 :`);
  expect(rows(draw(compact + long).svg)).toEqual([0, 2, 1]);
  expect(rows(draw(iso + tasks).svg)).toEqual([0, 1, 2]);
});

it('shortens the axis where long labels would make the chart wider than its place', () => {
  const tasks =
    'a :a, 2024-01-01, 2d\n긴 이름을 가진 일 하나와 그다음 일까지 :b, 2024-01-03, 2d\nc :c, 2024-01-05, 2d';
  const { svg, width } = draw(iso + tasks, { maxWidth: 400 });
  expect(width).toBeLessThanOrEqual(400);
  const { a = [], c = [] } = barsIn(svg);
  expect(c[2]).toBe(a[2]);
  expect((c[0] ?? 0) + (c[2] ?? 0)).toBeLessThan(360);
});

it('keeps tasks without times, markers and milestones apart', () => {
  const { svg } = draw(
    `${iso}todayMarker off\na :a, 2024-01-01, 9d\nb :b, after c, 1d\nc :c, after b, 1d\n` +
      'd :vert, d, 2024-01-04, 1d\ne :vert, e, 2024-01-04, 1d\nf :milestone, crit, f, 2024-01-05, 0d',
  );
  expect(Object.keys(barsIn(svg))).toEqual(['a']);
  expect(svg.match(/dravik-unscheduled/g)).toHaveLength(2);
  expect(svg.match(/class="dravik-vert"/g)).toHaveLength(2);
  expect(svg).toContain('class="dravik-task dravik-crit dravik-milestone" data-id="f"');
  expect(svg).not.toContain('dravik-today');
});

it('draws a title alone when no task has times', () => {
  expect(draw('gantt')).toMatchObject({ width: 17, height: 17 });
  expect(texts(draw('gantt\ntitle 빈 계획').svg)).toEqual([]);
  expect(draw('gantt\ntitle 빈 계획').svg).toContain('빈 계획');
});

it('links tasks that are written before their click', () => {
  const source = `${iso}a :a, 2024-01-01, 2d\nclick a,b href "https://vesk.app/a"\nb :b, after a, 1d\nclick b call f(1)`;
  const { svg, links } = draw(source);
  expect(links).toEqual([{ id: 'a', href: 'https://vesk.app/a', internal: false }]);
  expect(svg.match(/dravik-clickable/g)).toHaveLength(2);
  expect(draw(source.replace('https:', 'javascript:')).links).toEqual([]);
});

const statements =
  "'EOF', 'SPACE', 'NL', 'weekday_monday', 'weekday_tuesday', 'weekday_wednesday', 'weekday_thursday', " +
  "'weekday_friday', 'weekday_saturday', 'weekday_sunday', 'weekend_friday', 'weekend_saturday', 'dateFormat', " +
  "'inclusiveEndDates', 'topAxis', 'axisFormat', 'tickInterval', 'excludes', 'includes', 'todayMarker', 'title', " +
  "'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'taskTxt', 'click'";

it.each([
  ['gantts', "Parse error on line 1:\ngantts\n^\nExpecting 'gantt', got 'taskTxt'"],
  ['gantt\n설계', "Parse error on line 2:\n설계\n--^\nExpecting 'taskData', got 'NL'"],
  ['gantt\n설계 :', "Expecting 'taskData', got ':'"],
  ['gantt\naccDescription 하나', `Expecting ${statements}, got 'accDescription'`],
  ['gantt\n2024-01-01 :1d', `Expecting ${statements}, got 'date'`],
  ['gantt\nclick a b', "Expecting 'callbackname', 'href', got 'taskTxt'"],
  ['gantt\nclick a call f() :x', `Expecting ${statements}, 'callbackargs', 'href', got 'taskData'`],
  ['gantt\nclick a href "b" :x', `Expecting ${statements}, 'callbackname', got 'taskData'`],
  ['gantt\nclick a href "b', `Expecting ${statements}, 'callbackname', got 'href'`],
  ['gantt\n설계 :done, crit', 'Task "설계" needs a duration or an end date.'],
  [
    'gantt\n설계 :a, crit, 2024-01-01, 3d',
    'Task "설계" has too many fields. A task takes an id, a start, and an end or duration.',
  ],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
