import { afterEach, expect, test, vi } from 'vitest';

import { minute } from '~/base/durations';

import { GaveWay } from '../brains/background-asks';
import { getOutlook } from '../heart/outlook';
import { defaultServants, type ServantRecord } from '../people/servant-record';
import type { TalkLine } from '../talk/talk-lines';
import { heldWeight, holdThought, replyHeldThoughts } from './held-thoughts';
import { getLater } from './later-thoughts';
import type { RhythmInputs } from './reply-moves';
import { distressRepeats, planRhythm, reflectOnReply, todayQuests } from './reply-rhythm';
import { getPool, setReplyThoughts, thoughtPool, type HeldThought } from './thoughts';

/** At noon, a servant's character shows as it is. */
const now = new Date(2026, 11, 16, 12).getTime();
/** Each with nothing behind it: moves are remembered by servant. */
function newServant(fields: Partial<ServantRecord> = {}): ServantRecord {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  return { ...servant, id: crypto.randomUUID(), ...fields };
}
const inputs: RhythmInputs = {
  recalled: [],
  today: null,
  stage: 2,
  repeats: 0,
  back: false,
  wants: [],
  noQuestion: false,
  own: [],
};
const held = (text: string, weight: number, at = now): HeldThought => ({
  id: text,
  text,
  weight,
  at,
});

afterEach(() => {
  vi.restoreAllMocks();
  thoughtPool.set(new Map());
});

test.each([
  ['고마워, 잘 자', 'short', 3],
  ['우울해', 'warm', 3],
  ['파이썬 설치는 어떻게 해', 'explain', 6],
  ['사라지고 싶어', 'warm', 3],
  ['죽고 싶은데 어떻게 해', 'warm', 3],
])('%s is answered plainly: %s', (message, beat, limit) => {
  const moves = beat === 'warm' && message === '우울해' ? { ...inputs, noQuestion: true } : inputs;
  expect(planRhythm(newServant(), message, now, 0.5, moves)).toMatchObject({
    beat,
    limit,
    rule: expect.stringMatching(/^위 \[성격 · 말투\] 그대로, 친구와 주고받듯 말한다\./),
  });
  expect(planRhythm(newServant(), message, now, 0.5, moves)?.move).toBeUndefined();
});

test('nobody jokes with somebody who cried for help', () => {
  const all = {
    ...inputs,
    recalled: ['기억'],
    today: { done: 2, left: 0, doing: [] },
    repeats: 3,
    wants: ['바다'],
    stage: 4,
  };
  for (const message of [
    '사라지고 싶어',
    '살기 싫다',
    '자해했어',
    '어떻게 죽고 싶지 않을까, 죽고 싶어',
  ]) {
    expect(planRhythm(newServant(), message, now, 0.5, all)).toMatchObject({
      beat: 'warm',
      held: null,
    });
    expect(planRhythm(newServant(), message, now, 0.5, all)?.move).toBeUndefined();
  }
  const after = planRhythm(newServant(), '뭐래', now, 0.5, { ...all, cried: true });
  expect([after?.beat, after?.move]).toEqual(['warm', undefined]);
});

test.each([
  [0, 0.5, 'full'],
  [-2, 0.5, 'short'],
  [0, 0.9, 'short'],
  [-2, 0, 'full'],
])(
  'with extraversion %d and a mood of %d, what was held back makes the answer %s',
  (e, random, beat) => {
    const servant = newServant({ traits: { e } });
    setReplyThoughts(servant.id, [held('가', 2), held('나', 2), held('다', 2)]);
    expect(planRhythm(servant, '비 온다', now, random)?.beat).toBe(beat);
  },
);

test('a full answer pours out the strongest thought, or what was never put into words', () => {
  const servant = newServant();
  setReplyThoughts(servant.id, [held('등대가 보고 싶다', 5, now - 30 * minute), held('졸리다', 4)]);
  const plan = planRhythm(servant, '비 온다', now, 0.5);
  expect(plan).toMatchObject({ beat: 'full', limit: 4, held: { text: '졸리다' } });
  expect(plan?.note).toContain('[속에 쌓아 둔 생각]\n졸리다\n');
  setReplyThoughts(servant.id, [held('', 9)]);
  expect(planRhythm(servant, '비 온다', now, 0.5)?.note).toContain('무언가가 쌓였다');
  expect(planRhythm({ ...servant, rhythm: false }, '비 온다', now, 0.5)).toBeNull();
});

/** The moves that some thousand messages lead to. */
function movesFor(
  message: string,
  more: Partial<RhythmInputs>,
  fields: Partial<ServantRecord> = {},
) {
  const moves = new Map<string, number>();
  for (let count = 0; count < 1_000; count++) {
    const { move = 'none' } =
      planRhythm(newServant(fields), message, now, 0.5, { ...inputs, ...more }) ?? {};
    moves.set(move, (moves.get(move) ?? 0) + 1);
  }
  return moves;
}

test('light talk goes on by chance, within what fits the moment', () => {
  const usual = movesFor('비 온다', {});
  expect(new Set(usual.keys())).toEqual(new Set(['none', 'opine', 'ask', 'tease', 'wild']));
  const calm = movesFor('비 온다', { noQuestion: true, stage: 0 }, { wild: 0 });
  expect(new Set(calm.keys())).toEqual(new Set(['none', 'opine', 'oppose']));
  expect(movesFor('나 드디어 합격했어', {}).has('wild')).toBe(false);
  const share = (moves: ReadonlyMap<string, number>, move: string) =>
    (moves.get(move) ?? 0) / 1_000;
  expect(share(movesFor('거짓말!', {}), 'double')).toBeGreaterThan(0.6);
  expect(share(movesFor('심심해', {}), 'self')).toBeGreaterThan(0.4);
  expect(share(movesFor('나 왔어', { back: true }), 'askback')).toBeGreaterThan(0.35);
  expect(new Set(movesFor('힘들다', { repeats: 1, wants: ['바다'] }).keys())).toEqual(
    new Set(['ask', 'tease', 'self']),
  );
  expect(movesFor('우울해', { repeats: 1 }).has('tease')).toBe(false);
});

test('what was just done rests, but for a story that the user asks for', () => {
  const servant = newServant();
  const own = [
    { key: 'sea', line: '- 바다에 가고 싶다' },
    { key: 'tea', line: '차를 마셨다' },
  ];
  const ask = () => planRhythm(servant, '심심해', now, 0.5, { ...inputs, own });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  expect(ask()).toMatchObject({
    move: 'self',
    note: '[네 요즘 — 네 일상과 마음]\n- 바다에 가고 싶다',
  });
  expect(ask()).toMatchObject({ move: 'self', note: '[네 요즘 — 네 일상과 마음]\n- 차를 마셨다' });
  expect(ask()).toMatchObject({ move: 'self', held: null });
  expect(ask()?.note).toBeUndefined();
  const comfort = () => planRhythm(servant, '힘들다', now, 0.5, inputs)?.move;
  expect([comfort(), comfort()]).toEqual(['ask', 'ask']);
});

test('nothing absurd is said twice in the same way', () => {
  const servant = newServant({ wild: 4 });
  const rules = Array.from({ length: 300 }, (_, index) =>
    planRhythm(servant, '비 온다', now + index * 600 * minute, 0.5, inputs),
  ).flatMap((plan) => (plan?.move === 'wild' ? [plan.rule] : []));
  expect(rules.length).toBeGreaterThan(50);
  expect(rules.every((rule, at) => rule !== rules[at - 1])).toBe(true);
});

test('a thought adds to one like it, and the weakest of six is lost', () => {
  const first = [held('등대에 가 보고 싶다', 4, now - 30 * minute), held('졸리다', 2)];
  const next = holdThought(first, { text: '등대에 가 보고 싶네', weight: 9 }, now, 'new');
  expect(next).toMatchObject([
    { id: '등대에 가 보고 싶다', text: '등대에 가 보고 싶네', weight: 5, at: now },
    { id: '졸리다', weight: 1.5 },
  ]);
  const five = '가나다라마'.split('').map((text, index) => held(text, index + 1));
  const kept = holdThought(five, { text: '새로운 생각', weight: 3 }, now, 'new');
  expect(kept.map(({ id }) => id)).toEqual(['나', '다', '라', '마', 'new']);
  expect(heldWeight(held('', 4, now - 30 * minute), now)).toBe(2);
});

const lines: readonly TalkLine[] = [
  { id: '1', role: 'user', text: '내일 면접이야', at: now },
  { id: '2', role: 'servant', text: '혼잣말', at: now, status: 'done', aside: true },
  { id: '3', role: 'servant', text: '잘할 거야!', at: now, status: 'done' },
];

test('an answer leaves a thought, a mood and perhaps something for later', async () => {
  const servant = newServant();
  const { id } = servant;
  setReplyThoughts(id, [held('떨리겠다', 3, Date.now()), held('바다', 3, Date.now())]);
  const plan = { beat: 'full', limit: 4, rule: '', held: held('떨리겠다', 3) } as const;
  const ask = vi.fn(async (_prompt: string) =>
    JSON.stringify({
      생각: '긴장했나 보네',
      무게: 4,
      영향: { 기분: 0, 보람: 1, 지침: 0 },
      나중에: { 까닭: '면접은 어땠을까', 분: 1_200 },
    }),
  );
  await reflectOnReply(servant, plan, lines, ask);
  expect(ask.mock.calls[0]?.[0]).toContain('[대화]\n사용자: 내일 면접이야\n아리: 잘할 거야!\n\n');
  const heldNow = replyHeldThoughts(getPool(id)).toSorted((a, b) => a.weight - b.weight);
  expect(heldNow).toMatchObject([{ text: '바다' }, { text: '긴장했나 보네', weight: 4 }]);
  expect(heldNow[0]?.weight).toBeCloseTo(3 * 0.7 * 0.75, 2);
  expect(getOutlook(id).meaning).toBe(6);
  expect(getLater(id)).toMatchObject([{ reason: '면접은 어땠을까' }]);
});

test('without a model something wordless gathers, but not when the user speaks again', async () => {
  const servant = newServant();
  const plan = { beat: 'short', limit: 3, rule: '', held: null } as const;
  const reflect = (ask: () => Promise<string | null>, beat: 'short' | 'explain' = 'short') =>
    reflectOnReply(servant, { ...plan, beat }, lines, ask);
  await reflect(() => Promise.reject(new GaveWay()));
  await reflect(async () => '{"생각":"하나"}', 'explain');
  expect(getPool(servant.id)).toEqual([]);
  await reflect(async () => null);
  await reflect(() => Promise.reject(new Error('꺼졌다')));
  expect(getPool(servant.id)).toMatchObject([{ text: '', origin: 'reply' }]);
  expect(getPool(servant.id)[0]?.rating).toBeCloseTo(2.2 + 0.6 * 2.2, 2);
});

test('the days of the user: quests of today, and how often they were down', () => {
  const quest = {
    title: '빨래',
    status: 'todo',
    date: '2026-12-16',
    end: null,
    assignee: null,
  } as const;
  const quests = [
    quest,
    { ...quest, status: 'done' },
    { ...quest, date: '2026-12-14', end: '2026-12-17' },
    { ...quest, date: '2026-12-14' },
    { ...quest, assignee: '민지' },
    { ...quest, title: ' 그림 ', status: 'doing', date: null },
  ] as const;
  expect(todayQuests(quests, '2026-12-16')).toEqual({ done: 1, left: 2, doing: ['그림'] });
  const said = (text: string, hours: number): TalkLine => ({
    id: text,
    role: 'user',
    text,
    at: now - hours * 60 * minute,
  });
  expect(distressRepeats([said('힘들어', 1), said('우울해', 73), said('좋아', 1)], now)).toBe(1);
});
