import { fromBase64, toBase64 } from '~/base/bytes';
import { fieldsOf } from '~/base/fields';
import {
  type ChangeRow,
  changesPerPage,
  type CommitItem,
  isSealedId,
  mostCommitContent,
  mostCommitItems,
  mostInlineBytes,
  mostSealedBytes,
  sealOverhead,
} from '~/base/sync-protocol';

import { isOutage } from '../engine/outages';
import type { PushItem, SyncBackend, SyncHead } from '../engine/sync-types';
import { headOfRow, openContent, sealContent, sealRow } from '../seal/sealed-rows';
import { objectIdOf, type VaultKeys } from '../seal/vault-keys';
import { createFeedRows, followChanges, isChangeRow } from './change-feed';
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

/** The site as the sync engine knows it. Whatever leaves for it is sealed here, and whatever comes is opened. */
export function createCloudBackend(account: SyncAccount, site: SiteRoad): SyncBackend {
  const { keys, sync_id: syncId } = account;
  const history = `v/${syncId}`;
  const feed = createFeedRows();
  /** Contents that came along with the newest changes, by path, sealed and as base64. */
  const arrived = new Map<string, { readonly hash: string; readonly content: string }>();
  /** Small uploads by their object, to go along with the commit. */
  const uploaded = new Map<string, Uint8Array>();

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

  /** What became of the items: the new revision of each, or null where the site knows a newer version. */
  async function commitBatch(
    items: readonly CommitItem[],
    signal?: AbortSignal,
  ): Promise<(number | null)[]> {
    signal?.throwIfAborted();
    const body = JSON.stringify({ items });
    const answers = await askSite(site, `${history}/commit`, { method: 'POST', body, signal });
    if (!Array.isArray(answers) || answers.length !== items.length) {
      throw new Error('동기화 서버의 확정 응답이 올바르지 않습니다.');
    }
    // The revision is sealed into the row, so an accepted one has no other.
    return items.map(({ row }, at) =>
      fieldsOf(answers[at]).accepted === true ? row.revision : null,
    );
  }

  return {
    async changes(cursor, signal) {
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
        const sealed = fromBase64(inline.content);
        if (sealed.length === bytes + sealOverhead) return openContent(keys, path, hash, sealed);
      }
      const sealed = await fetchObject(path, hash, signal);
      if (sealed.length !== bytes + sealOverhead) throw new Error(wrongSize);
      return openContent(keys, path, hash, sealed);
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
      await askSite(site, `${history}/o/${objectId}`, { method: 'PUT', body: sealed, signal });
      // A first sync must not hold the whole vault in memory.
      if (sealed.length <= mostInlineBytes && uploaded.size < mostCommitItems) {
        uploaded.set(objectId, sealed);
      }
    },
    async commit(items, signal) {
      const outcomes: (number | null)[] = [];
      let batch: CommitItem[] = [];
      let contentLength = 0;
      const send = async () => {
        if (batch.length > 0) outcomes.push(...(await commitBatch(batch, signal)));
        batch = [];
        contentLength = 0;
      };
      for (const next of await Promise.all(items.map(sealItem))) {
        const length = next.content?.length ?? 0;
        if (batch.length === mostCommitItems || contentLength + length > mostCommitContent) {
          await send();
        }
        batch.push(next);
        contentLength += length;
      }
      await send();
      // What is left was changed before it could be committed.
      uploaded.clear();
      return outcomes;
    },
    subscribe: (changed) =>
      followChanges(site, syncId, (message) => {
        feed.hear(message);
        changed();
      }),
  };

  async function sealItem({ path, hash, bytes, expected }: PushItem): Promise<CommitItem> {
    const deleted = hash === null;
    const meta = { path, hash, bytes: deleted ? 0 : bytes, deleted };
    const row = await sealRow(keys, meta, expected + 1);
    const sealed = uploaded.get(row.object_id ?? '');
    uploaded.delete(row.object_id ?? '');
    const content = sealed?.length === row.bytes ? toBase64(sealed) : null;
    return { expected, row, content };
  }
}

const wrongSize = '암호화 파일 크기가 올바르지 않습니다.';

interface Changes {
  readonly heads: readonly SyncHead[];
  readonly cursor: number;
}
