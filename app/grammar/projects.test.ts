import { expect, it } from 'vitest';

import { listAreas, listProjects, placeQuest, placeQuests, questParentKey } from './projects';
import { parseQuests, parseSchedules } from './quest-lines';

const now = new Date(2025, 9, 28);
const projects = listProjects(
  [
    'Area/건강.md',
    'Area/안/더.md',
    'Inbox.md',
    'Project/나/Design/깊은/x.md',
    'Project/나/나.md',
    'Project/가/가.md',
    'Project/가/other.md',
    'Project/없음/다른.md',
  ],
  ['Project/나/기록', 'Project/없음/폴더'],
  (path) => (path === 'Project/가/가.md' ? '보관' : null),
);

it('lists projects with the folders in them', () => {
  expect(projects).toEqual([
    { name: '가', path: 'Project/가/가.md', types: [], archived: true },
    { name: '나', path: 'Project/나/나.md', types: ['기록', 'Design'], archived: false },
  ]);
  expect(listAreas(['Area/나.md', 'Area/가.md', 'Area/안/더.md'])).toEqual(['가', '나']);
});

it.each([
  ['Inbox.md', '- a %10-1', null, null, false],
  ['Inbox.md', '- a %10-1 #다른 #나/Design/화면', '나', 'Design/화면', false],
  ['Inbox.md', '- a %10-1 #가', '가', null, true],
  ['Project/나/나.md', '- a %10-1', '나', null, false],
  ['Project/나/Design/깊은/x.md', '- a %10-1', '나', 'Design', false],
  ['Archive/Project/나/Design/x.md', '- a %10-1', '나', 'Design', true],
  ['Project/나/나.md'.normalize('NFD'), '- a %10-1', '나', null, false],
])('a line of %j that reads %j belongs to %j / %j', (path, text, project, type, archived) => {
  const [item] = parseSchedules(text);
  expect(item && placeQuest(item, path, projects, now)).toMatchObject({
    path,
    project,
    type,
    archived,
    date: '2025-10-01',
    end: null,
    key: `${path}:0`,
  });
});

it('finds a project and its type by a tag, though the folders have their Hangul taken apart', () => {
  const folder = 'Project/이사/그림'.normalize('NFD');
  const [, name = '', type = ''] = folder.split('/');
  const found = listProjects([`Project/${name}/${name}.md`], [folder]);
  const [item] = parseSchedules('- a %10-1 #이사/그림');
  expect(item && placeQuest(item, 'Inbox.md', found, now)).toMatchObject({ project: name, type });
});

it('gives parts of a quest the project of the whole', () => {
  const text = '- [ ] a #나/Design\n  - [ ] b\n    - [ ] c #가\n      - [ ] d\n- [ ] e';
  const placed = placeQuests(parseQuests(text), 'Inbox.md', projects, now);
  expect(placed.map(({ project, type, archived }) => [project, type, archived])).toEqual([
    ['나', 'Design', false],
    ['나', 'Design', false],
    ['가', null, true],
    ['가', null, true],
    [null, null, false],
  ]);
  expect(placed.map(questParentKey)).toEqual([
    null,
    'Inbox.md:0',
    'Inbox.md:1',
    'Inbox.md:2',
    null,
  ]);
});
