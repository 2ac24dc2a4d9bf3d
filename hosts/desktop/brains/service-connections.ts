import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';

import { fieldsOf, isRecord, textOf, type Fields } from '~/base/fields';
import { makeQueue } from '~/base/queue';

import { makeModelChats } from './model-chats';
import { listModels, type ModelServer } from './model-server';
import { keepPrivately } from '../private-file';
import type { HostRequests } from '../servant-bridge';
import { hasCode } from '../whole-file';

/** A service that answers for servants, as it stands in the file. */
interface ServiceConnection {
  readonly id: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly apiKey?: string;
}

/** What pages ask of the services that the user connected. The file holds their keys; no page gets one. */
export function makeServiceConnections(file: string): HostRequests {
  const inTurn = makeQueue();

  const read = async (): Promise<readonly ServiceConnection[]> => {
    try {
      const connections: unknown = JSON.parse(await readFile(file, 'utf8'));
      return Array.isArray(connections) ? connections.filter(isConnection) : [];
    } catch (error) {
      if (hasCode(error, 'ENOENT')) return [];
      // Written over, it would lose the user's keys. The failure's own words may hold one.
      throw new Error('연결을 적어 둔 파일을 읽지 못했어요.');
    }
  };

  const change = (
    edit: (connections: readonly ServiceConnection[]) => readonly ServiceConnection[],
  ): Promise<readonly ServiceConnection[]> =>
    inTurn('file', async () => {
      const connections = edit(await read());
      await keepPrivately(file, `${JSON.stringify(connections, null, 2)}\n`);
      return connections;
    });

  const serverOf = async (id: unknown): Promise<ModelServer> => {
    const connection = (await read()).find((one) => one.id === id);
    if (!connection)
      throw new Error('이 연결은 지워졌어요 — 서번트 설정에서 다른 두뇌를 골라 주세요.');
    const { baseUrl, apiKey } = connection;
    return { address: checkedAddress(baseUrl), ...(apiKey && { key: checkedKey(apiKey) }) };
  };

  return {
    'connect.list': async () => (await read()).map(shown),
    async 'connect.save'(input) {
      const id = typeof input.id === 'string' ? input.id : randomUUID();
      const name = textOf(input.name).trim();
      if (name === '') throw new Error('연결의 이름을 적어 주세요.');
      const baseUrl = checkedAddress(textOf(input.baseUrl).trim());
      const newKey = textOf(input.apiKey).trim();
      if (newKey !== '') checkedKey(newKey);
      const list = await change((connections) => {
        const last = connections.find((one) => one.id === id);
        // A key is meant for the service that gave it out.
        const isSame = last && originOf(last.baseUrl) === originOf(baseUrl);
        const apiKey = newKey || (isSame && last.apiKey);
        const saved = { id, name, baseUrl, ...(apiKey && { apiKey }) };
        return last
          ? connections.map((one) => (one === last ? saved : one))
          : [...connections, saved];
      });
      return { id, list: list.map(shown) };
    },
    async 'connect.remove'({ id }) {
      return (await change((connections) => connections.filter((one) => one.id !== id))).map(shown);
    },
    async 'connect.models'({ id }, { signal }) {
      return (await listModels(await serverOf(id), signal)).map((model) => model.id);
    },
    ...makeModelChats('connect', async ({ id, json }) => ({
      server: await serverOf(id),
      ...(json === true && { wishes: { response_format: { type: 'json_object' } } }),
    })),
  };
}

/** What pages learn of a connection. */
function shown({ id, name, baseUrl, apiKey }: ServiceConnection): Fields {
  const keyError = apiKey && !isKey(apiKey) && { keyError: badKey };
  return { id, name, baseUrl, hasKey: Boolean(apiKey), ...keyError };
}

const isConnection = (value: unknown): value is ServiceConnection => {
  const { id, name, baseUrl, apiKey } = fieldsOf(value);
  return (
    isRecord(value) &&
    [id, name, baseUrl].every((text) => typeof text === 'string') &&
    (apiKey === undefined || typeof apiKey === 'string')
  );
};

const badKey = '키에 쓸 수 없는 글자가 있어요 — 키를 다시 적어 주세요.';
const isKey = (key: string): boolean => /^[\x21-\x7e]+$/.test(key);

function checkedKey(key: string): string {
  if (!isKey(key)) throw new Error(badKey);
  return key;
}

const originOf = (address: string): string | null =>
  URL.canParse(address) ? new URL(address).origin : null;

const thisComputer = ['localhost', '127.0.0.1', '[::1]'];

/** Whoever is on the way to another computer would read all that is sent without encryption. */
function checkedAddress(address: string): string {
  if (!URL.canParse(address)) throw new Error('주소를 …/v1 까지 적어 주세요.');
  const { protocol, hostname, username, password, search, hash } = new URL(address);
  if (protocol !== 'https:' && !(protocol === 'http:' && thisComputer.includes(hostname))) {
    throw new Error('다른 컴퓨터의 주소는 https 로 시작해야 해요.');
  }
  if (username || password || search || hash) {
    throw new Error('주소는 …/v1 까지만, 키는 키 칸에 적어 주세요.');
  }
  return address;
}
