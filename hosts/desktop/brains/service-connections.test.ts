import { chmod, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { fieldsOf } from '~/base/fields';

import { startScriptedModel, type ScriptedModel } from '../../../journeys/set-up/scripted-model';
import { listen } from '../../site/loopback';
import { makeServiceConnections } from './service-connections';

const key = 'sk-geheim-1234567890';

let home: string;
let service: ScriptedModel;
const tell = vi.fn<(event: string, payload: unknown) => void>();
/** All that the page was answered and told. */
let heard: unknown[];

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-connections-'));
  service = await startScriptedModel();
  heard = [];
});
afterEach(async () => {
  tell.mockReset();
  await service.close();
  await rm(home, { recursive: true });
});

const ask = async (operation: string, input: Readonly<Record<string, unknown>> = {}) => {
  const requests = makeServiceConnections(join(home, 'connections.json'));
  const caller = { signal: new AbortController().signal, tell, tellAll: tell };
  try {
    const answer = await requests[operation]?.(input, caller);
    heard.push(answer);
    return answer;
  } catch (error) {
    heard.push(String(error));
    throw error;
  }
};
const save = async (input: Readonly<Record<string, unknown>> = {}) =>
  fieldsOf(
    await ask('connect.save', { name: '서비스', baseUrl: service.address, apiKey: key, ...input }),
  );
const chat = (id: unknown, prompt = '안녕') =>
  ask('connect.chat', { requestId: 'one', id, model: 'scripted', prompt });

test('a key lies in its file, which only the user reads, and no page ever has it', async () => {
  const { id, list } = await save();
  expect(list).toEqual([{ id, name: '서비스', baseUrl: service.address, hasKey: true }]);
  service.answer('열쇠', ({ key: known }) => `내 열쇠는 ${known}이야.`);
  service.answer('거절', ({ key: known }) => ({ text: `${known}: wrong key`, status: 401 }));
  expect(await chat(id, '열쇠')).toBe('내 열쇠는 •••이야.');
  await expect(chat(id, '거절')).rejects.toThrow('•••: wrong key');
  expect(service.asks.map((asked) => asked.key)).toEqual([key, key]);
  expect(await ask('connect.models', { id })).toEqual(['scripted']);

  // Neither whole nor in part, while it is written.
  const words = JSON.stringify([heard, tell.mock.calls]);
  expect(words).toContain('내 열쇠는');
  expect(words).not.toContain(key.slice(0, 4));
  const file = join(home, 'connections.json');
  expect(await readdir(home)).toEqual(['connections.json']);
  expect(await readFile(file, 'utf8')).toContain(key);
  await chmod(file, 0o644);
  await save({ id, apiKey: '' });
  expect((await stat(file)).mode & 0o777).toBe(0o600);
});

test('a key stays with its service, and goes when the address is that of another', async () => {
  const { id } = await save();
  const { id: neighbour } = await save({ name: '이웃' });
  await save({ id, name: '새 이름', apiKey: undefined, baseUrl: `${service.address}/` });
  await chat(id);
  const other = await startScriptedModel();
  const { list } = await save({ id, apiKey: undefined, baseUrl: other.address });
  expect(list).toMatchObject([
    { id, hasKey: false },
    { id: neighbour, name: '이웃', hasKey: true },
  ]);
  await chat(id);
  await other.close();
  expect([service.asks[0]?.key, other.asks[0]?.key]).toEqual([key, undefined]);

  expect(await ask('connect.remove', { id })).toMatchObject([{ id: neighbour }]);
  await expect(chat(id)).rejects.toThrow('이 연결은 지워졌어요');
});

test('a file that can’t be read keeps its keys, and the page learns none', async () => {
  const file = join(home, 'connections.json');
  const half = `[{"id":"1","apiKey":"${key}"`;
  await writeFile(file, half);
  for (const operation of ['connect.save', 'connect.remove', 'connect.list']) {
    const input = { id: '1', name: '서비스', baseUrl: service.address };
    await expect(ask(operation, input), operation).rejects.toThrow('읽지 못했어요');
  }
  expect(await readFile(file, 'utf8')).toBe(half);
  expect(JSON.stringify(heard)).not.toContain(key);
});

test('a service can’t send the key and the talk elsewhere', async () => {
  const detour = createServer((_request, response) => {
    response.writeHead(307, { location: `${service.address}/chat/completions` }).end();
  });
  const port = await listen(detour, 0, '127.0.0.1');
  const { id } = await save({ baseUrl: `http://127.0.0.1:${port}/v1` });
  await expect(chat(id)).rejects.toThrow('다른 주소로 보내려고');
  expect(service.asks).toEqual([]);
  detour.close();
});

test.each([
  [{ baseUrl: 'http://models.example/v1' }, 'https 로 시작해야'],
  [{ baseUrl: 'http://127.0.0.1.models.example/v1' }, 'https 로 시작해야'],
  [{ baseUrl: 'file:///etc/passwd' }, 'https 로 시작해야'],
  [{ baseUrl: 'models' }, '까지 적어 주세요'],
  [{ baseUrl: 'https://user:word@models.example/v1' }, '키 칸에'],
  [{ apiKey: 'sk-\n비밀' }, '쓸 수 없는 글자'],
  [{ name: ' ' }, '이름을 적어 주세요'],
])('a connection with %j is not saved', async (input, reason) => {
  await expect(save(input)).rejects.toThrow(reason);
  expect(await ask('connect.list')).toEqual([]);
});
