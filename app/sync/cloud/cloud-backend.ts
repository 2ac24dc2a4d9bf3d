import { fromBase64, toBase64 } from '~/base/bytes';
import { fieldsOf } from '~/base/fields';
import { runPool } from '~/base/pool';
import {
  type ChangeRow,
  changesPerPage,
  type CommitItem,
  isSealedId,
  mostInlineBytes,
  mostSealedBytes,
  sealOverhead,
} from '~/base/sync-protocol';

import { isOutage } from '../engine/outages';
import type { PushItem, SyncBackend, SyncHead } from '../engine/sync-types';
import { headOfRow, openContent, sealContent, sealRow } from '../seal/sealed-rows';
import { objectIdOf, type VaultKeys } from '../seal/vault-keys';
import { createFeedRows, followChanges, isChangeRow } from './change-feed';
import { base64Length, inBatches } from './request-batches';
import { askSite, type SiteRoad } from './site-request';

/** An account vault that this device is connected to. */
export interface SyncAccount {
  readonly owner_id: string;
  readonly id: string;
  /** At the site. */
  readonly name: string;
  /** The vault's history at the site. */
  readonly sync_id: string;
  readonly keys: VaultKeys;
}

/** Small contents wait for their commit in memory, where a first sync must not hold the whole vault. */
const mostHeld = 400;
const uploadsAtOnce = 8;
/** Of the base64 text of contents that come together: on a slow line, files wait for all of them. */
const mostFetched = 256 * 1024;

/** The site as the sync engine knows it. Whatever leaves for it is sealed here, and whatever comes is opened. */
export function createCloudBackend(account: SyncAccount, site: SiteRoad): SyncBackend {
  const { keys, sync_id: syncId } = account;
  const history = `v/${syncId}`;
  const feed = createFeedRows();
  /** Contents that come many at a time, by path, sealed and as base64. */
  const arrived = new Map<string, ArrivedContent>();
  /** Small contents by their object, which go along with the commit. */
  const held = new Map<string, Uint8Array<ArrayBuffer>>();
  /** Older sites store and hand out each content by itself. */
  let [takesMany, givesMany] = [true, true];

  /** Opens the rows, which must come after the cursor and each other. */
  async function openRows(rows: readonly unknown[], cursor: number): Promise<Changes> {
    const checked: ChangeRow[] = [];
    let last = cursor;
    for (const row of rows) {
      if (!isChangeRow(row) || row.change_seq <= last) {
        throw new Error('동기화 변경 순서가 올바르지 않습니다.');
      }
      last = row.change_seq;
      checked.push(row);
    }
    const heads = await Promise.all(checked.map((row) => headOfRow(keys, row)));
    // What nobody wanted by now is mostly what this device sent itself.
    if (heads.length > 0) arrived.clear();
    for (const [at, { path, hash }] of heads.entries()) {
      const content = checked[at]?.content;
      if (typeof content === 'string' && hash !== null) arrived.set(path, { hash, content });
    }
    return { heads, cursor: last };
  }

  async function readPages(start: number, signal?: AbortSignal): Promise<Changes> {
    const heads: SyncHead[] = [];
    let cursor = start;
    for (;;) {
      const page = await askSite(
        site,
        `${history}/changes?after=${cursor}&limit=${changesPerPage}`,
        { signal },
      );
      const opened = await openRows(Array.isArray(page) ? page : [page], cursor);
      heads.push(...opened.heads);
      cursor = opened.cursor;
      if (opened.heads.length !== changesPerPage) return { heads, cursor };
    }
  }

  /**
   * Fails when the site no longer has what this device has read: with an older copy of its data it would take
   * newer texts for old ones.
   */
  async function checkHistory(cursor: number, signal?: AbortSignal): Promise<void> {
    const path = `${history}/changes?after=${cursor - 1}&limit=1`;
    const rows = await askSite(site, path, { signal });
    if (!Array.isArray(rows) || rows.length > 0) return;
    throw new Error('서버의 기록이 옛 판으로 돌아갔습니다. 글을 잃지 않도록 동기화를 멈췄어요.');
  }

  async function fetchObject(
    path: string,
    hash: string,
    signal?: AbortSignal,
  ): Promise<Uint8Array> {
    const address = `${history}/o/${await objectIdOf(keys, path, hash)}`;
    const sealed = await askSite(site, address, { signal });
    if (sealed instanceof Uint8Array && sealed.length <= mostSealedBytes) return sealed;
    throw new Error(wrongSize);
  }

  const putObject = (objectId: string, sealed: Uint8Array<ArrayBuffer>, signal?: AbortSignal) =>
    askSite(site, `${history}/o/${objectId}`, { method: 'PUT', body: sealed, signal });

  /** What is missing in the answer is asked for again by itself, which tells why. */
  async function fetchContents(
    heads: readonly SyncHead[],
    signal?: AbortSignal,
  ): Promise<readonly unknown[]> {
    try {
      const ids = heads.map(({ path, hash }) => objectIdOf(keys, path, hash ?? ''));
      const body = JSON.stringify({ objects: await Promise.all(ids) });
      const contents = await askSite(site, `${history}/contents`, { method: 'POST', body, signal });
      return Array.isArray(contents) ? contents : [];
    } catch (error) {
      givesMany = isOutage(error);
      return [];
    }
  }

  /** What became of the items: the new revision of each, or null where the site knows a newer version. */
  async function commitBatch(
    items: readonly CommitItem[],
    signal?: AbortSignal,
  ): Promise<(number | null)[]> {
    const answers = await sendBatch(items, signal);
    // Nobody has written a newer version, so the site has no content for this one.
    const lacking = items.filter(
      ({ content, expected }, at) => content !== null && answers[at]?.newest === expected,
    );
    if (lacking.length > 0) {
      takesMany = false;
      await runPool(lacking, uploadsAtOnce, async ({ row: { object_id: id } }) => {
        const sealed = held.get(id ?? '');
        if (id !== null && sealed) await putObject(id, sealed, signal);
      });
      const uploaded = lacking.map((item) => ({ ...item, content: null }));
      const outcomes = await sendBatch(uploaded, signal);
      for (const [at, item] of lacking.entries()) answers[items.indexOf(item)] = outcomes[at];
    }
    for (const { row } of items) held.delete(row.object_id ?? '');
    return answers.map((answer) => answer?.accepted ?? null);
  }

  async function sendBatch(
    items: readonly CommitItem[],
    signal?: AbortSignal,
  ): Promise<(Outcome | undefined)[]> {
    signal?.throwIfAborted();
    const body = JSON.stringify({ items });
    const answers = await askSite(site, `${history}/commit`, { method: 'POST', body, signal });
    if (!Array.isArray(answers) || answers.length !== items.length) {
      throw new Error('동기화 서버의 확정 응답이 올바르지 않습니다.');
    }
    return items.map(({ row }, at) => {
      const { accepted, revision } = fieldsOf(answers[at]);
      // The revision is sealed into the row, so an accepted one has no other.
      return accepted === true ? { accepted: row.revision } : { newest: revision };
    });
  }

  return {
    async changes(cursor, signal) {
      // A pass begins: what is still held was changed before it could be committed.
      held.clear();
      if (feed.isBehind(cursor)) await checkHistory(cursor, signal);
      const sent = feed.after(cursor);
      const changes = await (sent ? openRows(sent, cursor) : readPages(cursor, signal));
      feed.forget(changes.cursor);
      return changes;
    },
    async download({ path, hash, deleted, bytes }, signal) {
      if (deleted) return null;
      if (!isSealedId(hash)) throw new Error('동기화 파일 해시가 올바르지 않습니다.');
      const inline = arrived.get(path);
      if (inline?.hash === hash) {
        arrived.delete(path);
        const content = await inline.content;
        const sealed = typeof content === 'string' ? fromBase64(content) : null;
        if (sealed?.length === bytes + sealOverhead) return openContent(keys, path, hash, sealed);
      }
      const sealed = await fetchObject(path, hash, signal);
      if (sealed.length !== bytes + sealOverhead) throw new Error(wrongSize);
      return openContent(keys, path, hash, sealed);
    },
    fetchAhead(heads, signal) {
      if (!givesMany) return;
      const wanted = heads.filter(({ path, hash, bytes }) => {
        const isSmall = isSealedId(hash) && bytes + sealOverhead <= mostInlineBytes;
        return isSmall && arrived.get(path)?.hash !== hash;
      });
      let last: Promise<unknown> = Promise.resolve();
      const lengthOf = ({ bytes }: SyncHead) => base64Length(bytes + sealOverhead);
      for (const some of inBatches(wanted, lengthOf, mostFetched)) {
        const fetched = last.then(() => fetchContents(some, signal));
        last = fetched;
        for (const [at, { path, hash }] of some.entries()) {
          const content = fetched.then((contents) => contents[at]);
          if (hash !== null) arrived.set(path, { hash, content });
        }
      }
    },
    async ancestor(path, hash, signal) {
      try {
        return await openContent(keys, path, hash, await fetchObject(path, hash, signal));
      } catch (error) {
        // On a bad line it may be had later: without it, there would be a copy instead of a merge.
        if (isOutage(error)) throw error;
        return null;
      }
    },
    async upload(path, hash, bytes, signal) {
      const sealed = await sealContent(keys, path, hash, bytes);
      const objectId = await objectIdOf(keys, path, hash);
      signal?.throwIfAborted();
      if (takesMany && sealed.length <= mostInlineBytes && held.size < mostHeld) {
        held.set(objectId, sealed);
      } else await putObject(objectId, sealed, signal);
    },
    async commit(items, signal) {
      const outcomes: (number | null)[] = [];
      const sealed = await Promise.all(items.map(sealItem));
      for (const batch of inBatches(sealed, ({ content }) => content?.length ?? 0)) {
        outcomes.push(...(await commitBatch(batch, signal)));
      }
      return outcomes;
    },
    subscribe: (changed) =>
      followChanges(site, syncId, (message) => {
        feed.hear(message);
        changed();
      }),
  };

  async function sealItem({ expected, replaces, ...item }: PushItem): Promise<CommitItem> {
    const deleted = item.hash === null;
    const meta = { ...item, bytes: deleted ? 0 : item.bytes, deleted };
    const row = await sealRow(keys, meta, expected + 1);
    const sealed = held.get(row.object_id ?? '');
    const content = sealed?.length === row.bytes ? toBase64(sealed) : null;
    const replaced = replaces && (await objectIdOf(keys, item.path, replaces));
    return { expected, replaces: replaced, row, content };
  }
}

const wrongSize = '암호화 파일 크기가 올바르지 않습니다.';

interface ArrivedContent {
  readonly hash: string;
  readonly content: unknown;
}

/** The new revision, or the newest one that the site has instead. */
interface Outcome {
  readonly accepted?: number;
  readonly newest?: unknown;
}

interface Changes {
  readonly heads: readonly SyncHead[];
  readonly cursor: number;
}
