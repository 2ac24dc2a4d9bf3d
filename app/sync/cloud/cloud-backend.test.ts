import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { encodeUtf8, sha256Hex } from '~/base/bytes';
import { fieldsOf, textOf } from '~/base/fields';

import { openTestSite, type Visitor } from '../../../hosts/site/test-site-visitor';
import type { PushItem, SyncBackend, SyncHead } from '../engine/sync-types';
import { connectVault, createFirstVault, listVaults, renameVault } from './cloud-vaults';
import { createTrialRoad, type TrialRoad } from './test-road';

let site: Awaited<ReturnType<typeof openTestSite>>;
let visitor: Visitor;
let userId: string;
let vaults = 0;

beforeAll(async () => {
  site = await openTestSite();
  visitor = site.visitor();
  const { fields } = await visitor.signUp('a@vesk.example');
  userId = textOf(fieldsOf(fields.user).id);
});
afterAll(() => site.close());

let road: TrialRoad;
let one: SyncBackend;
let two: SyncBackend;

/** Two devices on a new vault; the second one's road is watched. */
beforeEach(async () => {
  road = createTrialRoad(visitor);
  const id = `vault-${++vaults}-of-a`;
  one = (await connectVault(userId, id, '집', createTrialRoad(visitor))).backend;
  two = (await connectVault(userId, id, '집', road)).backend;
  road.asked.length = 0;
});

async function upload(device: SyncBackend, path: string, bytes: Uint8Array, expected = 0) {
  const hash = await sha256Hex(bytes);
  await device.upload(path, hash, bytes);
  return { path, hash, bytes: bytes.length, expected };
}

const push = async (device: SyncBackend, path: string, text: string, expected = 0) =>
  device.commit([await upload(device, path, encodeUtf8(text), expected)]);

const deletion = (path: string, expected = 0): PushItem => ({
  path,
  hash: null,
  bytes: 0,
  expected,
});
const deletions = (count: number) => Array.from({ length: count }, (_, at) => deletion(`${at}.md`));

const downloadAll = (device: SyncBackend, heads: readonly SyncHead[]) =>
  Promise.all(heads.map((head) => device.download(head)));

const json =
  (value: unknown, status = 200) =>
  () =>
    Response.json(value, { status });

describe('two devices', () => {
  it('hand a file on, change it and delete it', async () => {
    expect(await push(one, '글.md', '하나')).toEqual([1]);
    const { heads, cursor } = await two.changes(0);
    expect(heads).toMatchObject([{ path: '글.md', revision: 1, deleted: false, bytes: 6 }]);
    expect(await downloadAll(two, heads)).toEqual([encodeUtf8('하나')]);

    expect(await push(two, '글.md', '둘', 1)).toEqual([2]);
    expect(await push(one, '글.md', '셋', 1)).toEqual([null]);
    expect(await one.ancestor('글.md', heads[0]?.hash ?? '')).toEqual(encodeUtf8('하나'));
    expect(await one.ancestor('글.md', '0'.repeat(64))).toBeNull();

    expect(await one.commit([deletion('글.md', 2), deletion('없음.md', 4)])).toEqual([3, null]);
    const after = await two.changes(cursor);
    expect(after.heads).toEqual([{ ...deletionHead, path: '글.md', revision: 3 }]);
    expect(await downloadAll(two, after.heads)).toEqual([null]);
  });

  it('get the same answer to the same commit, even when others went on since', async () => {
    const item = await upload(one, '글.md', encodeUtf8('하나'));
    await one.commit([item]);
    await push(two, '글.md', '둘', 1);
    expect(await one.commit([item])).toEqual([1]);
  });

  it('send small contents with their commit, and fetch many at once', async () => {
    const names = ['a.md', 'b.md', 'c.md'];
    const items = await Promise.all(names.map((name) => upload(two, name, encodeUtf8(name))));
    road.others.set('commit', () => new Response('', { status: 503 }));
    await expect(two.commit(items)).rejects.toThrow('동기화 서버 오류(503)');
    road.others.clear();
    expect(await two.commit(items)).toEqual([1, 1, 1]);
    expect(road.asked).toEqual(['POST commit', 'POST commit']);
    // A full page brings no contents.
    await two.commit(deletions(497));
    const { heads } = await two.changes(0);
    road.asked.length = 0;
    two.fetchAhead?.(heads);
    expect(await downloadAll(two, heads.slice(0, 3))).toEqual(names.map(encodeUtf8));
    expect(road.asked).toEqual(['POST contents']);
  });

  it('go on with a site that takes and gives contents one by one', async () => {
    const older = createTrialRoad(visitor);
    const { fetch } = older;
    const withoutContents = (body: unknown) =>
      JSON.stringify(JSON.parse(String(body)), (name, value) =>
        name === 'content' ? null : value,
      );
    older.others.set('contents', json({ error: '찾을 수 없습니다.' }, 404));
    const site = {
      ...older,
      fetch: (address: string, request: RequestInit) =>
        fetch(address, {
          ...request,
          ...(address.endsWith('/commit') && { body: withoutContents(request.body) }),
        }),
    };
    const { backend } = await connectVault(userId, `vault-${vaults}-of-a`, '집', site);
    older.asked.length = 0;
    await push(one, 'b.md', '하나');
    const items = await Promise.all([
      upload(backend, 'a.md', encodeUtf8('하나')),
      upload(backend, 'b.md', encodeUtf8('둘')),
    ]);
    expect(await backend.commit(items)).toEqual([1, null]);
    expect(await push(backend, 'a.md', '둘', 1)).toEqual([2]);
    const put = expect.stringMatching(/^PUT o/);
    expect(older.asked).toEqual(['POST commit', put, 'POST commit', put, 'POST commit']);
    const { heads } = await one.changes(0);
    backend.fetchAhead?.(heads);
    expect(await downloadAll(backend, heads)).toEqual([encodeUtf8('하나'), encodeUtf8('둘')]);
  });

  it('take small contents out of the changes, and others from the site', async () => {
    await push(one, 'a.md', 'aaa');
    await one.commit([await upload(one, 'b.png', new Uint8Array(40_000))]);
    const { heads } = await two.changes(0);
    expect(await downloadAll(two, heads)).toEqual([encodeUtf8('aaa'), new Uint8Array(40_000)]);
    expect(road.asked).toEqual(['GET changes?after=0&limit=500', expect.stringMatching(/^GET o/)]);

    road.others.set('o/', () => new Response(new Uint8Array(40_000)));
    await expect(downloadAll(two, heads)).rejects.toThrow('암호화 파일 크기가 올바르지 않습니다.');
  });
});

const deletionHead = { hash: null, deleted: true, bytes: 0 };

describe('the history', () => {
  it('is written in batches and read in pages', async () => {
    await two.commit(deletions(500));
    expect(road.asked).toEqual(Array(5).fill('POST commit'));
    road.asked.length = 0;
    expect((await two.changes(0)).heads).toHaveLength(500);
    expect(road.asked).toEqual([
      'GET changes?after=0&limit=500',
      'GET changes?after=500&limit=500',
    ]);
  });

  it('takes a commit with long contents in two', async () => {
    const items = await Promise.all(
      Array.from({ length: 30 }, (_, at) => upload(two, `${at}.png`, new Uint8Array(32_768))),
    );
    road.asked.length = 0;
    expect(await two.commit(items)).toEqual(Array(30).fill(1));
    expect(road.asked).toEqual(['POST commit', 'POST commit']);
  });

  it('comes by itself as long as nothing is missing', async () => {
    await one.commit([deletion('a.md')]);
    const heard = vi.fn();
    const stop = two.subscribe(heard);
    await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(1));
    await push(one, 'b.md', 'bbb');
    await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2));
    const { heads, cursor } = await two.changes(1);
    expect(cursor).toBe(2);
    expect(await downloadAll(two, heads)).toEqual([encodeUtf8('bbb')]);
    expect(road.asked).toEqual([]);
    expect((await two.changes(0)).heads).toHaveLength(2);
    expect(road.asked).toHaveLength(1);
    stop();
  });

  it('end where the site has an older history than the device', async () => {
    await push(one, 'a.md', 'a');
    const heard = vi.fn();
    const stop = two.subscribe(heard);
    await vi.waitFor(() => expect(heard).toHaveBeenCalled());
    expect(await two.changes(1)).toEqual({ heads: [], cursor: 1 });
    await expect(two.changes(2)).rejects.toThrow('서버의 기록이 옛 판으로 돌아갔습니다.');
    stop();
  });

  it('must rise', async () => {
    road.others.set('changes', json([{ change_seq: 0 }]));
    await expect(two.changes(0)).rejects.toThrow('동기화 변경 순서가 올바르지 않습니다.');
  });
});

describe('failures', () => {
  it.each([
    ['{"error":"다시 해 주세요."}', 409, '다시 해 주세요.'],
    ['Bad gateway', 502, 'Bad gateway'],
    ['', 503, '동기화 서버 오류(503)'],
  ])('say what the site says: %s', async (body, status, message) => {
    road.others.set('changes', () => new Response(body, { status }));
    await expect(two.changes(0)).rejects.toMatchObject({ message, status });
  });

  it('tell when the site is out of reach', async () => {
    road.others.set('changes', () => {
      throw new TypeError('Failed to fetch');
    });
    await expect(two.changes(0)).rejects.toMatchObject({
      message: '동기화 서버에 연결하지 못했습니다. 네트워크를 확인해 주세요.',
      status: 0,
    });
  });

  it('include a commit that wasn’t answered in full', async () => {
    road.others.set('commit', json([]));
    await expect(two.commit([deletion('a.md')])).rejects.toThrow(
      '동기화 서버의 확정 응답이 올바르지 않습니다.',
    );
  });
});

describe('vaults', () => {
  it('are created, renamed and listed', async () => {
    const person = site.visitor();
    const { fields } = await person.signUp('b@vesk.example');
    const ownerId = textOf(fieldsOf(fields.user).id);
    const own = createTrialRoad(person);
    const first = await createFirstVault(ownerId, '서재', own);
    expect(first.name).toBe('서재');
    expect(await createFirstVault(ownerId, '다른 이름', own)).toEqual(first);
    expect(await renameVault(first.id, '작업실', own)).toBe('작업실');
    expect(await listVaults(own)).toMatchObject([{ id: first.id, name: '작업실' }]);
    await expect(connectVault(userId, first.id, '서재', road)).rejects.toThrow(
      '이 볼트는 이 계정의 볼트가 아닙니다.',
    );
    await expect(connectVault(userId, first.id, '서재', own)).rejects.toThrow(
      '계정 보관함을 연결하지 못했습니다.',
    );
  });

  it.each([
    [{ sync_id: '../../auth' }, '계정 보관함을 연결하지 못했습니다.'],
    [{ id: 'vault-002' }, '이 볼트는 이 계정의 볼트가 아닙니다.'],
    [{ root_key: null }, '계정 보관함 키가 올바르지 않습니다.'],
  ])('aren’t connected when the answer doesn’t fit: %o', async (change, message) => {
    const answer = { owner_id: userId, id: 'vault-001', name: '집', sync_id: 'history-1' };
    road.others.set('vaults/connect', json({ ...answer, ...change }));
    await expect(connectVault(userId, 'vault-001', '집', road)).rejects.toThrow(message);
  });
});
