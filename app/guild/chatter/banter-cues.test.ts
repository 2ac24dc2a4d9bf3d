import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import {
  banterDay,
  cueSituation,
  pickBanterCue,
  pushBanterEvent,
  questEvents,
  type BanterCue,
  type BanterCueState,
} from './banter-cues';

const at = (clock: string) => new Date(`2026-12-16T${clock}`).getTime();
const noon = at('12:00');

test('who stays up late still lives in the day before', () => {
  expect([banterDay(at('04:59')), banterDay(at('05:00'))]).toEqual(['2026-12-15', '2026-12-16']);
});

/** A servant that has greeted, and with which nobody spoke for an hour. */
const state: BanterCueState = {
  pending: [],
  lastTalk: noon - 60 * minute,
  hasHistory: false,
  startedAt: 0,
  lastBanter: noon - 60 * minute,
  lastAsked: false,
  teased: false,
  lastByKind: {},
  greetedOn: '2026-12-16',
  lateOn: '',
};
const cue = (kind: BanterCue['kind'], age = 0, detail = ''): BanterCue => ({
  kind,
  at: noon - age * minute,
  detail,
});
const unanswered = { lastAsked: true, lastTalk: noon - 90 * minute } as const;

test.each([
  ['nothing happened', {}, undefined],
  ['it has just begun', { startedAt: noon - 14_000, hasHistory: true }, undefined],
  [
    'the user has just written',
    { lastTalk: noon - 19_000, pending: [cue('quest-done')] },
    undefined,
  ],
  ['the day is new', { greetedOn: '2026-12-15', lastTalk: at('04:50') }, 'greeting'],
  ['the user spoke first today', { greetedOn: '' }, undefined],
  [
    'the day is new, and it spoke just before',
    { greetedOn: '', lastTalk: 0, lastBanter: noon },
    'greeting',
  ],
  ['it spoke just before', { lastBanter: noon - 29_000, pending: [cue('quest-done')] }, undefined],
  ['something was done', { pending: [cue('quest-added'), cue('quest-done', 1)] }, 'quest-done'],
  ['that was long ago', { pending: [cue('quest-done', 2.1)] }, undefined],
  ['something is new', { pending: [cue('quest-added')] }, 'quest-added'],
  [
    'something else was new before',
    { pending: [cue('quest-added')], lastByKind: { 'quest-added': noon - 5 * minute } },
    undefined,
  ],
  ['its question was left unanswered', unanswered, 'ignored'],
  ['it noticed that', { ...unanswered, teased: true }, undefined],
  ['there was hardly time to answer', { ...unanswered, lastBanter: noon - 2 * minute }, undefined],
  ['they have talked before', { hasHistory: true }, 'callback'],
  ['they talked lately', { hasHistory: true, lastTalk: noon - 3 * minute }, undefined],
] as const)('when %s, the cue is %s', (_, change, kind) => {
  expect(pickBanterCue({ ...state, ...change }, new Date(noon), 'lively')?.kind).toBe(kind);
});

test('the newest of equal cues is told, and the late hour once', () => {
  const pending = [cue('quest-done', 1, '빨래'), cue('quest-done', 0, '청소')];
  const pick = (change: Partial<BanterCueState>, date = new Date(noon)) =>
    pickBanterCue({ ...state, ...change }, date, 'lively');
  expect(pick({ pending })?.detail).toBe('청소');
  const night = new Date(2026, 11, 17, 1, 5);
  expect(pick({}, night)?.kind).toBe('late');
  expect(pick({ lateOn: '2026-12-16' }, night)).toBeNull();
});

test('what happens to quests waits for two minutes, each once, and not by the dozen', () => {
  const quests = (titles: string) =>
    new Map(titles.split(' ').map((title) => [title, { title, done: title.endsWith('!') }]));
  const before = new Map([['빨래', { title: '빨래', done: false }]]);
  const after = new Map([...quests('청소 산책!'), ['빨래', { title: '빨래', done: true }]]);
  expect(questEvents(before, after, 7)).toEqual([
    { kind: 'quest-added', at: 7, detail: '청소' },
    { kind: 'quest-done', at: 7, detail: '빨래' },
  ]);
  expect(questEvents(new Map(), quests('가 나 다 라 마'), 7)).toHaveLength(5);
  expect(questEvents(new Map(), quests('가 나 다 라 마 바'), 7)).toEqual([]);
  const waiting = [
    cue('quest-done', 3, '가'),
    cue('quest-done', 1, '나'),
    cue('quest-done', 1, '다'),
  ];
  expect(pushBanterEvent(waiting, cue('quest-done', 0, '나')).map(({ detail }) => detail)).toEqual([
    '다',
    '나',
  ]);
});

test('a cue tells the hour and what happened', () => {
  const date = new Date(2026, 11, 15, 9, 5);
  expect(cueSituation(cue('quest-done', 0, '빨래'), date, { quietMinutes: 0 })).toBe(
    '지금은 화요일 9시 05분이다. 사용자가 방금 할 일 "빨래" 을 끝냈다.',
  );
  expect(cueSituation(cue('callback'), date, { quietMinutes: 150 })).toContain('뒤 3시간이 지났다');
  expect(cueSituation(cue('ignored'), date, { quietMinutes: 0, lastBanter: '자?' })).toContain(
    '네가 1분 전에 "자?" 라고',
  );
});
