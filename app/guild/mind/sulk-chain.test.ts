import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import { beginSulk, parseSulkSteps, sulkContinues, sulkStepPrompt } from './sulk-chain';

const heard = [
  { text: '넌 참 시끄러워', at: 0 },
  { text: '농담이야', at: minute },
  { text: '아닐지도', at: 2 * minute },
];

test('a servant broods on the last words, step by step, until the user speaks', () => {
  const chain = beginSulk(heard, '아닐지도라니', 3 * minute);
  if (!chain) throw new Error();
  expect(chain).toMatchObject({ talkAt: 2 * minute, said: ['농담이야', '아닐지도'] });
  const goesOn = (at: number, change: Partial<typeof chain> = {}, lastTalk = 2 * minute) =>
    sulkContinues({ ...chain, ...change }, lastTalk, at * minute);
  expect([4.4, 4.5, 31.9, 32].map((at) => goesOn(at))).toEqual([false, true, true, false]);
  expect(goesOn(5, { done: true })).toBe(false);
  expect(goesOn(5, { steps: '가나다'.split('') })).toBe(true);
  expect(goesOn(5, { steps: '가나다라'.split('') })).toBe(false);
  expect(goesOn(5, {}, 4 * minute)).toBe(false);

  const beats = parseSulkSteps('계획: {"걸음":["내가 싫은가"," ","서운하다"]}');
  expect(sulkStepPrompt({ ...chain, beats })).toContain('번졌다: "내가 싫은가"');
  const last = sulkStepPrompt({ ...chain, beats, steps: ['가', '나', '다'] });
  expect(last).toContain('1. 가\n2. 나\n3. 다\n');
  expect(last).toContain('결론을 내린다');
});

test('nobody sulks at somebody who cried for help, or over nothing', () => {
  const cry = { text: '사라지고 싶어', at: -minute };
  expect(beginSulk([cry, ...heard], '흥', 3 * minute)).toBeNull();
  expect(beginSulk([], '흥', 3 * minute)).toBeNull();
});

test.each([
  ['나 이제 잘게~ ㅎㅎ', false],
  ['먼저 잘게요', false],
  ['양파는 잘게 썰었어', true],
])('%s may make a servant brood: %s', (text, broods) => {
  const chain = beginSulk([...heard, { text, at: 2 * minute }], '흥', 3 * minute);
  expect(chain !== null).toBe(broods);
});
