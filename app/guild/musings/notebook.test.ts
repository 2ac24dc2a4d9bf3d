import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import { musingDetailLine, musingLine, musingLines } from './musing-lines';
import {
  addNotebookEntry,
  addSearchLog,
  normalizeNotebook,
  notebookEntries,
  searchLogs,
  type NotebookEntry,
} from './notebook';

const now = 1_000 * minute;
const entry = (fields: Partial<NotebookEntry>): NotebookEntry => ({
  id: 'one',
  servant: 'ari',
  at: now,
  act: 'jot',
  want: '',
  title: '제목',
  text: '글',
  ...fields,
});

test('what is no entry or search is left out, and of the others what is no address', () => {
  const whole = { servant: 'ari', at: 5, act: 'browse', text: '글', url: 'https://a.example' };
  const search = { servant: 'ari', at: 5, query: ' 라면  값 ' };
  const file = normalizeNotebook({
    entries: {
      whole,
      script: { ...whole, url: 'javascript:alert(1)', upto: -1, share: '' },
      sleep: { ...whole, act: 'sleep' },
      blank: { ...whole, text: ' \n' },
      timeless: { ...whole, at: '5' },
    },
    searches: { search, none: { ...search, query: ' ' }, text: '라면' },
  });
  expect(JSON.parse(JSON.stringify(file))).toEqual({
    version: 1,
    entries: {
      whole: { ...whole, want: '', title: '' },
      script: { servant: 'ari', at: 5, act: 'browse', text: '글', want: '', title: '' },
    },
    searches: { search: { ...search, query: '라면 값', name: '', steps: [] } },
  });
  expect(normalizeNotebook([1])).toEqual({ version: 1, entries: {}, searches: {} });
});

test('the oldest entries and searches of a servant make room for its own', () => {
  let file = addNotebookEntry(normalizeNotebook(null), entry({ id: 'other', servant: 'codex' }));
  for (let at = 0; at < 61; at++) {
    file = addNotebookEntry(file, entry({ id: `entry ${at}`, at }));
    const log = { id: `log ${at}`, servant: 'ari', name: '아리', at, query: '라면', steps: [] };
    file = addSearchLog(file, log);
  }
  const entries = notebookEntries(file, 'ari');
  expect([entries.length, entries[0]?.id, entries.at(-1)?.id]).toEqual([
    40,
    'entry 60',
    'entry 21',
  ]);
  expect([searchLogs(file).length, searchLogs(file, 'ari').at(-1)?.id]).toEqual([60, 'log 1']);
  expect(notebookEntries(file, 'codex')).toHaveLength(1);
});

test.each<[Partial<NotebookEntry>, string]>([
  [
    { act: 'read', title: '12/16 일지', at: now - 59 * minute },
    '(59분 전) 사용자의 12/16 일지 를 읽었다 — 글',
  ],
  [
    { act: 'news', at: now - 90 * minute },
    '(2시간 전) 뉴스 사이트에서 「제목」 를 골라 읽었다 — 글',
  ],
  [{ act: 'browse', query: '라면' }, '(1분 전) 웹에서 "라면" 를 검색해 「제목」 를 읽었다 — 글'],
  [{ act: 'poem', text: '하나\n\n둘\n셋' }, '(1분 전) 시 「제목」 를 썼다 — 하나 / 둘'],
  [{ act: 'revise', query: '줄였다' }, '(1분 전) 예전에 쓴 「제목」 를 다듬었다(줄였다) — 글'],
])('%j is told in a line', (fields, line) => {
  expect(musingLine(entry(fields), now)).toBe(`- ${line}`);
});

test('what a servant wrote is told whole when it is spoken of, and the last two things otherwise', () => {
  const poem = entry({ act: 'poem', title: '밤비', text: '비가 온다\n\n불을 끈다' });
  const whole = '- (1분 전) 시 「밤비」 를 썼다:\n  비가 온다\n  \n  불을 끈다';
  expect(musingDetailLine(poem, now)).toBe(whole);
  const old = entry({ at: now - 361 * minute });
  expect(musingLines([poem, old], now)).toHaveLength(1);
  expect(musingLines([poem, poem, poem], now)).toHaveLength(2);
});
