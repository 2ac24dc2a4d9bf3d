import { expect, test } from 'vitest';

import { holdBack, ownWords, stripEcho, trimReply, withoutBegunLine } from './reply-shape';

const rest = '그건 정말 대단한 일이야, 축하해 줄게';

test.each([
  ['오늘 시험 붙었어', `오늘 시험 붙었어! ${rest}`, rest],
  ['오늘 시험 붙었어', '오늘 시험 붙었어! 축하해', '오늘 시험 붙었어! 축하해'],
  ['나 고양이 키워', `고양이라니, ${rest}`, rest],
  ['나 고양이 키워', `고양이라니, 우와! ${rest}`, rest],
  ['나 고양이 키워', `강아지라니, ${rest}`, `강아지라니, ${rest}`],
  ['제주도 여행 가', `음, 제주도 여행? ${rest}`, rest],
  ['회사 가기 싫다', `회사? 다니는 곳이 많이 힘든가 보구나`, '다니는 곳이 많이 힘든가 보구나'],
  ['응', `우와! ${rest}`, rest],
  ['응', `헤에! ${rest}`, `헤에! ${rest}`],
])('to %j, %j becomes %j', (said, reply, stripped) =>
  expect(stripEcho(reply, said, ['우와, 그렇구나', '좋아'])).toBe(stripped),
);

test('a beginning waits until it is clear that it is no echo', () => {
  expect(['', '고양이', '고양이라니, 정말', rest].map(holdBack)).toEqual([
    false,
    true,
    true,
    false,
  ]);
});

test.each([
  ['**아리**: *좋아*, 7:30에 봐!\n\n**사용자:** 그래?\n아리: 응', '*좋아*, 7:30에 봐!'],
  ['아리의 준비물: 물', '아리의 준비물: 물'],
  ['이렇게 나눠 봐.\n사용자: 읽기\n관리자: 쓰기', '이렇게 나눠 봐.\n사용자: 읽기\n관리자: 쓰기'],
])('of %j, %j are the own words of 아리', (reply, own) =>
  expect(ownWords(reply, '아리')).toBe(own),
);

test("no letter of the user's line shows while a reply arrives", () => {
  const reply = '좋아, 내일 봐!\n\n**사용자**: 그래?';
  for (let end = 0; end <= reply.length; end++) {
    const shown = ownWords(withoutBegunLine(reply.slice(0, end)), '아리');
    expect('좋아, 내일 봐!').toContain(shown);
  }
});

test.each([
  ['하나야. 둘이야. 셋이야.', '하나야. 둘이야. 셋이야.', false],
  ['하나야. 둘이야. 셋이야. 넷이야.', '하나야. 둘이야. 셋이야.', true],
  ['하나야. 둘이야. 셋이야. 넷이야.\n너는 뭐 먹었어?', '하나야. 둘이야. 너는 뭐 먹었어?', true],
  ['하나야? 둘이야. 셋이야. 넷이야?', '하나야? 둘이야. 셋이야.', true],
  ['1. 사과.\n2. 배.\n3. 귤.\n4. 감?', '1. 사과.\n2. 배.\n3. 귤.', true],
])('three sentences of %j are %j', (reply, text, over) =>
  expect(trimReply(reply, 3)).toEqual({ text, over }),
);
