import { expect, test } from 'vitest';

import { isAchievement, isKindMessage, isRudeMessage } from './user-tone';

test.each([
  ['꺼져', true],
  ['불이 꺼져 있어', false],
  ['컴퓨터가 자꾸 꺼져', false],
  ['화면이 꺼져', false],
  ['노트북 또 꺼져 ㅠㅠ', false],
  ['아리야, 내 눈앞에서 꺼져', true],
  ['시끄러워!', true],
  ['야 시끄러워', true],
  ['시끄러워서 잠을 못 잤어', false],
  ['너 목소리 시끄러워', true],
  ['윗집이 너무 시끄러워', false],
  ['쓰레기 버렸어', false],
  ['넌 쓰레기야', true],
  ['너 쓸모없어', true],
  ['쓸모없는 기능을 지웠어', false],
  ['시발역에서 출발해', false],
  ['너 진짜 쓰레기다', true],
  ['쓰레기 같은 놈', true],
  ['이 인간 쓰레기야', true],
  ['쓰레기 같은 하루였어', false],
  ['이 영화 쓰레기야', false],
  ['쓰레기 내놓는 날이 언제지', false],
  ['너 쓰레기 같이 버릴래?', false],
  ['너 진짜 한심해', true],
  ['내가 너무 한심해', false],
  ['나는 왜 이렇게 멍청하지. 너는 멍청이야', true],
  ['나 멍청한가 봐', false],
  ['우리 팀장 진짜 멍청해', false],
  ['상사가 나보고 병신이래', false],
  ['걔가 나한테 닥쳐라고 했어', false],
  ['형이 나보고 개새끼래', false],
  ['너 병신이야?', true],
  ['병신아', true],
  ['오늘 회의 진짜 짜증나게 하네', false],
  ['왜 자꾸 짜증나게 하니', true],
  ['너 진짜 쓸모없는 놈이야', true],
  ['쓸모없는 것', true],
  ['쓸모없는 거 다 버렸어', false],
  ['그냥 꺼져 버려', true],
])('%s is meant to hurt: %s', (message, isRude) => {
  expect(isRudeMessage(message)).toBe(isRude);
});

test.each([
  ['드디어 다 끝냈어!', true],
  ['합격했어', true],
  ['불합격했어', false],
  ['아직 못 끝냈어', false],
  ['합격 못 했어', false],
  ['합격을 못 했어', false],
  ['드디어 이사했다', true],
  ['내일 할게', false],
])('%s tells of an achievement: %s', (message, isOne) => {
  expect(isAchievement(message)).toBe(isOne);
});

test('thanks are kind in any letters', () => {
  expect(['고마워', 'THX', '잘했어', '고구마'].map(isKindMessage)).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
