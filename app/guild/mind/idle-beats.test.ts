import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import {
  freshMusingSeed,
  idleBeatPrompt,
  musingSeed,
  pickFresh,
  pickIdleBeat,
  todayQuestLines,
  type SaidBeat,
  type ToldQuest,
} from './idle-beats';

const now = 1_000 * minute;
const moment = {
  level: 'lively',
  now,
  said: [],
  canDoing: true,
  hasHistory: true,
  hasMemories: true,
  lastTalk: now - 30 * minute,
  random: 0.75,
} as const;
/** Lines about one thing, the last one so many minutes ago. */
const said = (age: number, ...beats: readonly SaidBeat['beat'][]): readonly SaidBeat[] =>
  beats.map((beat) => ({ beat, topic: 'x', at: now - age * minute }));

test.each([
  ['the user just spoke', { lastTalk: now - 3 * minute }, 'flow'],
  [
    'the user just spoke, and so did the servant',
    { lastTalk: now - 3 * minute, said: said(1, 'time') },
    'memory',
  ],
  ['the user spoke six minutes ago', { lastTalk: now - 6 * minute }, 'memory'],
  ['chance wants the first', { random: 0 }, 'musing'],
  ['chance wants the last', { random: 0.999 }, 'time'],
  ['both halves of chance mean the same', { random: 0.25 }, 'memory'],
  ['a musing goes on', { said: said(1, 'musing', 'thread'), random: 0.4 }, 'thread'],
  [
    'a musing has gone on for long',
    { said: said(1, 'musing', 'thread', 'thread'), random: 0 },
    'musing',
  ],
  ['a memory goes on once', { said: said(1, 'memory'), random: 0.4 }, 'thread'],
  ['a memory has gone on once', { said: said(1, 'memory', 'thread'), random: 0 }, 'musing'],
  ['nothing goes on after minutes', { said: said(3, 'musing'), random: 0 }, 'musing'],
  ['the hour bears no second line', { said: said(1, 'time'), random: 0 }, 'musing'],
  [
    'a quiet servant never goes on',
    { level: 'quiet', said: said(1, 'musing'), random: 0 },
    'musing',
  ],
  ['the hour was told not long ago', { said: said(20, 'time'), random: 0.999 }, 'callback'],
  [
    'there is nothing to go back to',
    { hasHistory: false, said: said(20, 'time'), random: 0.999 },
    'doing',
  ],
] as const)('when %s', (_, change, beat) => {
  expect(pickIdleBeat({ ...moment, ...change })).toBe(beat);
});

test('what was used lately rests, until everything was', () => {
  const items = 'abcdef'.split('').map((id) => ({ id }));
  const drawn = (used: string) =>
    new Set(
      [0, 0.2, 0.4, 0.6, 0.8, 1].map((random) => pickFresh(items, used.split(''), random)?.id),
    );
  expect(drawn('abc')).toEqual(new Set('def'));
  expect(pickFresh(items.slice(0, 1), ['a'], 0.5)).toEqual({ id: 'a' });
  expect(pickFresh([], [], 0)).toBeNull();
  const seeds = Array.from({ length: 7 }, (__, index) => musingSeed(index / 7));
  expect(new Set(seeds).size).toBe(7);
  expect(seeds.slice(0, 3)).not.toContain(freshMusingSeed(seeds.slice(0, 3), 0));
});

test('a beat tells its hour and its matter', () => {
  const night = new Date(2026, 11, 15, 0, 7);
  expect(idleBeatPrompt('musing', night)).toContain('지금은 12월 겨울, 화요일 0시 07분이다.');
  expect(idleBeatPrompt('memory', night, { memory: '고양이를 키운다' })).toContain(
    '"고양이를 키운다"',
  );
});

test('the quests of a day: what is being done, what is late, what is due', () => {
  const quest: ToldQuest = { title: '', status: 'todo', date: null, end: null, assignee: null };
  const quests: readonly ToldQuest[] = [
    { ...quest, title: '빨래', date: '2026-12-16' },
    { ...quest, title: '이사', date: '2026-12-15', end: '2026-12-17', assignee: '민지' },
    { ...quest, title: '보고서', date: '2026-12-15' },
    { ...quest, title: '그림', status: 'doing' },
    { ...quest, title: '청소', date: '2026-12-16', status: 'done' },
    { ...quest, title: '여행', date: '2026-12-17' },
    { ...quest, title: '언젠가' },
    { ...quest, title: ' ', date: '2026-12-16' },
  ];
  expect(todayQuestLines(quests, '2026-12-16')).toEqual([
    '- 그림 (하는 중)',
    '- 보고서 (마감 지남 — 12/15 화, 어제)',
    '- 빨래 (오늘)',
    '- 이사 (오늘 · @민지 에게 맡김)',
  ]);
});
