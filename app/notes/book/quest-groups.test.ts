import { describe, expect, test } from 'vitest';

import { listProjects, placeQuests, type PlacedQuest } from '~/grammar/projects';
import { parseQuests } from '~/grammar/quest-lines';

import { bookRows } from './book-rows';
import type { BookChoice } from './book-view';
import { questDayLabel } from './quest-groups';
import { sideRows, typeKey } from './side-rows';

const scrolls = {
  'Inbox.md': `
- [ ] 늦음 %11-03
- [ ] 매일 %11-01 %매일
- [ ] 주말마다 %11-01 %주말
- [/] 하는 중
- [x] 끝 %11-04`,
  'Project/등대/등대.md': `
- [ ] 위 %11-04
  - [x] 끝난 아래
  - [ ] 아래
    - [ ] 더 아래 %11-04 !높음
- [ ] 태그 #등대/없는타입 %11-05
- [x] 끝난 위
  - [x] 함께 끝남`,
  'Project/등대/그림/눈.md': '- [ ] 눈 %11-11\n- [ ] 비 %11-12',
  'Project/옛날/옛날.md': '- [ ] 남은 일 %11-04',
  'Archive/Inbox.md': '- [x] 옛 일',
};
const today = '2026-11-04'; // a Wednesday
const now = new Date(2026, 10, 4);
const projects = listProjects(Object.keys(scrolls), [], (path) =>
  path.includes('옛날') ? '보관' : null,
);
const quests = Object.entries(scrolls).flatMap(([path, text]) =>
  placeQuests(parseQuests(text), path, projects, now),
);

const rowsOf = (choice: Partial<BookChoice>, fresh: readonly PlacedQuest[] = []) =>
  bookRows(
    quests,
    new Map(fresh.map((quest) => [quest.lastingKey, quest])),
    { view: 'today', project: null, type: null, ...choice },
    { projects, today },
  );

/** The titles of the groups, each with the titles of its quests. */
function shown(choice: Partial<BookChoice>, fresh: readonly PlacedQuest[] = []) {
  const groups: string[] = [];
  for (const row of rowsOf(choice, fresh)) {
    if (!('quest' in row)) groups.push(row.group.title);
    else if (row.depth === 0) groups.push(`${groups.pop()} · ${row.quest.title}`);
  }
  return groups;
}

test.each<[Partial<BookChoice>, string[]]>([
  [{ view: 'today' }, ['기한 지남 · 늦음', '오늘 · 하는 중 · 매일 · 위']],
  [{ view: 'upcoming' }, ['내일 · 태그', '11-11 · 눈']],
  [{ view: 'all' }, ['등대 · 위 · 태그 · 눈 · 비', 'Inbox · 하는 중 · 매일 · 주말마다 · 늦음']],
  [{ view: 'done' }, ['완료 · 끝 · 끝난 위']],
  [{ view: 'archive' }, ['옛날 · 남은 일', '프로젝트 없음 · 옛 일']],
  [{ view: 'inbox' }, ['Inbox · 하는 중 · 매일 · 주말마다 · 늦음', '완료 · 끝 · 옛 일']],
  [{ project: '등대' }, ['타입 없음 · 위 · 태그', '그림 · 눈 · 비', '완료 · 끝난 위']],
  [{ project: '등대', type: '그림' }, ['그림 · 눈 · 비']],
  [{ project: '옛날' }, ['타입 없음 · 남은 일']],
])('%j', (choice, expected) => {
  expect(shown(choice)).toEqual(expected);
});

test('what was finished a moment ago still stands where it was', () => {
  const begun = quests.flatMap((quest): PlacedQuest[] =>
    quest.title === '끝' ? [{ ...quest, status: 'doing' }] : [],
  );
  expect(shown({}, begun)).toEqual(['기한 지남 · 늦음', '오늘 · 끝 · 하는 중 · 매일 · 위']);
});

test('parts follow their quest, and what comes after the begun ones stands apart', () => {
  const lines = rowsOf({ view: 'all' }).map((row) =>
    'quest' in row ? `${'>'.repeat(row.depth)}${row.isApart ? '! ' : ''}${row.quest.title}` : '#',
  );
  expect(lines.slice(0, 5)).toEqual(['#', '위', '>끝난 아래', '>아래', '>>더 아래']);
  expect(lines.slice(-5)).toEqual(['#', '하는 중', '! 매일', '주말마다', '늦음']);
});

test('each row has a key of its own, though a quest stands in two places and two groups have one name', () => {
  const path = 'Project/배/배.md';
  const [ship] = listProjects([path], ['Project/배/완료']);
  if (!ship) throw new Error('There is one project.');
  const text = '- [ ] 돛\n  - [ ] 밧줄 #배/완료\n- [x] 닻';
  const own = placeQuests(parseQuests(text), path, [ship], now);
  const choice = { view: 'all', project: '배', type: null } as const;
  const inBook = bookRows(own, new Map(), choice, { projects: [ship], today });
  const frame = { projects: [ship], threads: new Map(), search: '', archive: false, folded: [] };
  const keys = [inBook, sideRows(own, frame)].map((rows) => rows.map(({ key }) => key));
  expect(keys.map(({ length }) => length)).toEqual([7, 7]);
  expect(keys.map((each) => new Set(each).size)).toEqual([7, 7]);
});

test.each([
  ['2026-11-03', '어제'],
  ['2026-11-05', '내일'],
  ['2026-11-06', '11-06'],
  ['2027-01-01', '2027-01-01'],
])('the day %s is called %s', (day, label) => {
  expect(questDayLabel(day, today)).toBe(label);
});

describe('the side panel', () => {
  const lines = (search: string, archive = false, folded: readonly string[] = []) =>
    sideRows(quests, { projects, threads: new Map(), search, archive, folded }).map(
      ({ part, shows }) => {
        if (shows.kind === 'quest') return '>'.repeat(shows.depth + 1) + shows.quest.title;
        return shows.kind === 'type' ? shows.type : part.name;
      },
    );

  test('lists live quests by project and type, and archived ones by project', () => {
    expect(lines('', false, [typeKey('등대', '그림')])).toEqual([
      ...['Inbox', '>늦음', '>매일', '>주말마다', '>하는 중', '>끝'],
      ...['등대', '>위', '>>끝난 아래', '>>아래', '>>>더 아래', '>태그', '>끝난 위', '>>함께 끝남'],
      '그림',
    ]);
    expect(lines('', true)).toEqual(['옛날', '>남은 일', '프로젝트 없음', '>옛 일']);
  });

  test('finds quests by their parts and opens what is folded', () => {
    expect(lines('더 아래')).toEqual(['등대', '>위', '>>끝난 아래', '>>아래', '>>>더 아래']);
    expect(lines(' 눈', false, [typeKey('등대', '그림')])).toEqual(['등대', '그림', '>눈']);
    expect(lines('없는 말')).toEqual([]);
  });
});
