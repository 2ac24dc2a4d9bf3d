import { expect, test } from 'vitest';

import { hour, minute } from '~/base/durations';

import {
  expireWants,
  markWantSaid,
  normalizeWants,
  openWants,
  parseWant,
  pickWantDrive,
  settleWantsAfterTalk,
  wantLines,
  type Want,
} from './want-steps';

const now = 1_000 * hour;

const want = (id: string, more: Partial<Want> = {}): Want => ({
  id,
  drive: 'fun',
  text: `${id} 을 해 보고 싶다`,
  alone: false,
  at: now,
  status: 'open',
  ...more,
});
const stateOf = (...wants: readonly Want[]) => ({ ...normalizeWants(null), wants });

test('a wish forms from the emptiest drive, and not again at once', () => {
  const levels = { bond: 0.5, curious: 0.2, useful: 0.1, fun: 0 };
  const state = { ...stateOf(want('체스')), drives: { levels, at: now } };
  expect(pickWantDrive(state, now)).toBe('useful');
  expect(pickWantDrive({ ...state, lastForm: now - 5 * minute }, now)).toBeNull();
  expect(pickWantDrive({ ...state, wants: [want('a'), want('b'), want('c')] }, now)).toBeNull();
});

test.each([
  ['좋아요: {"want":" 바다에  가 보고 싶다 ","alone":true}', '바다에 가 보고 싶다'],
  [`{"want":"${'가'.repeat(91)}"}`, undefined],
  ['{"want":"커피를 같이 마시고 싶다"}', undefined],
  ['모르겠다', undefined],
])('of the reply %j the wish is %s', (reply, text) => {
  expect(parseWant(reply, 'fun', now, 'id', ['커피도 같이 마시고 싶다'])?.text).toBe(text);
});

test('an answer soon after a wish was told meets it, a late one does not', () => {
  const said = (ago: number) => want(`${ago}`, { said: now - ago * minute });
  const { state, met } = settleWantsAfterTalk(stateOf(said(10), said(120), want('x')), now);
  expect(met.map(({ id }) => id)).toEqual(['10']);
  expect(state.wants.map(({ status }) => status)).toEqual(['met', 'open', 'open']);
  expect(state.drives.levels.bond).toBeCloseTo(0.8);
});

test('what a servant can do alone is met by telling it, and what was just told does not press', () => {
  const told = markWantSaid(stateOf(want('새', { alone: true }), want('별')), '새', now);
  expect(openWants(told).map(({ id }) => id)).toEqual(['별']);
  expect(wantLines(told, now)).toEqual(['- 별 을 해 보고 싶다 (재미 · 조금)']);
  expect(wantLines(markWantSaid(told, '별', now), now + minute)).toEqual([]);
});

test('wishes that came to nothing are given up, and forgotten a day later', () => {
  const old = want('old', { at: now - 49 * hour });
  const unheard = want('unheard', { said: now - 6 * hour });
  const closed = want('closed', { status: 'met', closed: now - 25 * hour });
  const { state, gave } = expireWants(stateOf(old, unheard, closed, want('new')), now);
  expect(gave).toEqual([old, unheard]);
  expect(state.wants.map(({ id, status }) => `${id} ${status}`)).toEqual([
    'old gone',
    'unheard gone',
    'new open',
  ]);
  const kept = stateOf(want('new'));
  expect(expireWants(kept, now).state).toBe(kept);
});
