import { expect, test } from 'vitest';

import { thoughtPrompt, type ThoughtPromptContext } from './thought-prompts';
import { voiceThoughtPrompt } from './thought-voicing';

const nothing: ThoughtPromptContext = {
  name: '아리',
  personality: '',
  known: [],
  conversation: [],
  event: '',
  todos: [],
  senses: [],
  memories: [],
  world: [],
  wants: [],
  clock: '12월 16일 수요일 밤 9시 5분',
  timeStale: false,
  musing: '작은 의문',
};
const labels = (prompt: string) =>
  Array.from(prompt.matchAll(/^\[([^\]—(]*)/gm), ([, label = '']) => label.trim());

test('a model is told of what there is, and offered no other source', () => {
  const bare = thoughtPrompt({ ...nothing, timeStale: true });
  expect(labels(bare)).toEqual(['지금', '할 일']);
  expect(bare).toContain('[지금]\n생각의 결 하나: 작은 의문\n');
  expect(bare).toContain('하나다: conversation · memory · musing(생각의 결)\n');

  const world = [{ id: 1, title: '등대', url: '', score: 12, comments: 3 }];
  const full = thoughtPrompt({
    ...nothing,
    personality: '다정하다.',
    known: ['글을 쓴다'],
    conversation: ['사용자: 안녕'],
    event: '빨래를 끝냈다.',
    todos: ['- 청소 (오늘)'],
    senses: ['음악이 들린다'],
    memories: ['고양이를 키운다'],
    world,
    wants: ['- 바다에 가고 싶다'],
    held: ['졸리다'],
  });
  expect(labels(full)).toEqual([
    '아리 의 성격 · 말투',
    '사용자가 하고 있는 일',
    '방금까지의 대화',
    '방금 일어난 일',
    '사용자의 오늘 할 일',
    '지금 느껴지는 것',
    '문득 떠오른 기억',
    '바깥 소식',
    '네가 요즘 바라는 것',
    '지금',
    '이미 품고 있는 생각',
    '할 일',
  ]);
  expect(full).toContain('\n1. 등대 (점수 12 · 댓글 3)\n');
  expect(full).toContain('time · event · want(네가 바라는 것) · sense(지금 느껴지는 것) · world(');
});

test('a servant that has asked enough says its thought without a question', () => {
  const thought = { text: '등대는 언제 생겼을까', source: 'world' } as const;
  const noQuestion = '질문으로 끝내지 않는다.';
  expect(voiceThoughtPrompt(thought, { ask: true })).not.toContain(noQuestion);
  expect(voiceThoughtPrompt(thought, { ask: false })).toContain(`혼잣말로만 한다 — ${noQuestion}`);
  const told = voiceThoughtPrompt(thought, { ask: false, story: '「등대」를 읽었다.' });
  expect(told).toContain(`\n「등대」를 읽었다.\n`);
  expect(told).toContain(`들려주기만 한다 — ${noQuestion}`);
});
