import { expect, test } from 'vitest';

import { addressedServants } from './called-servants';

const card = (id: string, name: string, ...aliases: readonly string[]) => ({
  id,
  name,
  aliases,
  epithet: '',
});
const members = [card('ari', '아리'), card('minsu', '민수', '수수'), card('codex', 'Codex')];

test.each([
  ['민수야, 이거 봤어', ['minsu']],
  ['민수 말이 맞아', []],
  ['민수 오늘 뭐 해?', ['minsu']],
  ['ㅋㅋ 민수야 이거 봐', ['minsu']],
  ['민수야', ['minsu']],
  ['민수 님, 고마워요', ['minsu']],
  ['다 왔어. 수수야! 아리는 자', ['minsu']],
  ['어제 민수가 왔어. 밥 먹을래?', []],
  ['codex, 빌드 좀', ['codex']],
  ['아리랑 민수 둘 다 어디야?', ['ari', 'minsu']],
  ['항아리 어디 뒀더라?', []],
  ['항아리 말고 아리 어디 갔어?', ['ari']],
])('%s calls %j', (text, called) => {
  expect(addressedServants(text, members, 'user')).toEqual(called);
});

test('nobody calls itself', () => {
  expect(addressedServants('아리야, 민수야, 가자!', members, 'ari')).toEqual([]);
  expect(addressedServants('민수야, 아리 봤어?', members, 'ari')).toEqual(['minsu']);
});
