import { afterEach, beforeEach, expect, test } from 'vitest';

import { indexNote } from '~/grammar/scroll-record';
import { startJsonFiles } from '~/vault/files/json-file';
import { clearNoteIndex, setIndexEntry } from '~/vault/note-index/note-index';
import { endSession } from '~/vault/session';

import { defaultServants } from '../people/servant-record';
import { getFeedback, removeFeedback, saveFeedback } from './feedback';
import { noteFacts } from './note-facts';
import { recalledContext } from './recalled-context';
import { openVaultOf } from './test-vault-of-memories';

let stop: () => void;
beforeEach(() => {
  stop = startJsonFiles();
});
afterEach(() => {
  stop();
  endSession();
  clearNoteIndex();
});

const write = (path: string, text: string) => setIndexEntry(path, indexNote(text), path);

test('an answer knows what was told, written down, liked and misunderstood before', async () => {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const { session } = await openVaultOf({
    cat: { text: '사용자는 고양이 나비를 키운다', at: 1 },
    other: { text: '사용자는 고양이 카페에 간다', at: 2, owner: 'servant_codex' },
  });
  write(
    '고양이.md',
    '- = 고양이 나비는 세 살이다\n> 고양이 나비 털은 날마다 빗긴다\n- = 산은 높다',
  );
  const rated = { servant: servant.id, said: '고양이 나비 뭐 해', by: 'user' } as const;
  await saveFeedback({ ...rated, line: 'a', reply: '낮잠!', reaction: 'like' });
  await saveFeedback({
    ...rated,
    line: 'b',
    reply: '나비?',
    reaction: 'fix',
    note: '고양이 말이야',
  });

  const ask = async (message: string, game?: string) => {
    const turn = { session, servant, message, history: [], now: Date.now(), game };
    return recalledContext(turn)({ recalled: ['먼저'] });
  };
  const found = await ask('고양이 나비 뭐 해');
  expect(found).toEqual({
    scores: new Map(),
    recalled: [
      '먼저',
      '사용자는 고양이 나비를 키운다',
      '볼트에 적힌 사실: 고양이 나비는 세 살이다',
      '볼트에 적어 둔 말: "고양이 나비 털은 날마다 빗긴다"',
    ],
    canRecall: false,
    liked: [{ said: '고양이 나비 뭐 해', reply: '낮잠!' }],
    misread: expect.stringContaining('"고양이 말이야" 라고 바로잡았다'),
  });
  // The example rests now, and a game leaves the scrolls out.
  expect(await ask('고양이 나비 뭐 해', '체스')).toMatchObject({
    recalled: ['먼저', '사용자는 고양이 나비를 키운다'],
    liked: [],
  });

  const stranger = { ...servant, id: 'servant_new' };
  await openVaultOf({});
  for (const { id } of getFeedback()) await removeFeedback(id);
  clearNoteIndex();
  const turn = { session, servant: stranger, message: '내 이름 기억나?', history: [], now: 1 };
  expect(await recalledContext(turn)({})).toMatchObject({
    recalled: [],
    recallQuery: turn.message,
  });
});

test('each fact of the vault is there once, facts first and none of hidden folders', () => {
  write('a.md', '> 들은 말\n- = 사실\n- ? 물음');
  write('b.md', '- = 사실\n- = 다른 사실');
  write('.trash/c.md', '- = 버린 사실');
  expect(noteFacts().map(({ id, text }) => [id, text])).toEqual([
    [expect.stringMatching(/^vesk:fact:\w+$/), '사실'],
    [expect.stringMatching(/^vesk:fact:\w+$/), '다른 사실'],
    [expect.stringMatching(/^vesk:heard:\w+$/), '들은 말'],
  ]);
  write('d.md', Array.from({ length: 500 }, (_, index) => `- = 사실 ${index}`).join('\n'));
  expect(noteFacts()).toHaveLength(400);
});
