import type { PushItem, SyncBackend, SyncHead } from '../sync-types';

interface StoredObject {
  readonly bytes: Uint8Array;
  /** Of the commit that used it last; 0 before the first. */
  revision: number;
}

/** The site's copy of one vault in memory, by the site's rules for revisions. Nothing is sealed. */
export class MemorySite {
  /** The newest row of each file, in the order of their changes. */
  readonly #rows = new Map<string, { readonly head: SyncHead; readonly seq: number }>();
  readonly #objects = new Map<string, StoredObject>();
  readonly #watchers = new Set<() => void>();
  #seq = 0;

  /** Contents by their paths. */
  files(): ReadonlyMap<string, Uint8Array> {
    const files = new Map<string, Uint8Array>();
    for (const [path, { head }] of this.#rows) {
      const found = head.hash !== null && this.#objects.get(`${head.hash} ${path}`);
      if (found) files.set(path, found.bytes);
    }
    return files;
  }

  readonly backend: SyncBackend = {
    changes: async (cursor) => ({
      heads: [...this.#rows.values()].filter(({ seq }) => seq > cursor).map(({ head }) => head),
      cursor: Math.max(cursor, this.#seq),
    }),
    download: async ({ path, hash }) => {
      if (hash === null) return null;
      const found = this.#objects.get(`${hash} ${path}`);
      if (!found) throw Object.assign(new Error('파일이 없습니다'), { status: 404 });
      return found.bytes;
    },
    ancestor: async (path, hash) => this.#objects.get(`${hash} ${path}`)?.bytes ?? null,
    upload: async (path, hash, bytes) => {
      const key = `${hash} ${path}`;
      if (!this.#objects.has(key)) this.#objects.set(key, { bytes, revision: 0 });
    },
    commit: async (items) => {
      const answers = items.map((item) => this.#commit(item));
      for (const changed of [...this.#watchers]) changed();
      return answers;
    },
    subscribe: (changed) => {
      this.#watchers.add(changed);
      return () => void this.#watchers.delete(changed);
    },
  };

  /** Returns the way back to what is stored now. */
  copy(): () => void {
    const [rows, seq] = [[...this.#rows], this.#seq];
    return () => {
      this.#rows.clear();
      for (const [path, row] of rows) this.#rows.set(path, row);
      this.#seq = seq;
    };
  }

  #commit({ path, hash, bytes, expected, replaces, movedTo, movedAt }: PushItem): number | null {
    const revision = expected + 1;
    const newest = this.#rows.get(path)?.head;
    const object = hash === null ? undefined : this.#objects.get(`${hash} ${path}`);
    const wasAccepted =
      hash === null
        ? newest?.deleted && newest.revision === revision
        : object?.revision === revision;
    if (wasAccepted) return revision;
    const known = newest?.hash ?? null;
    if ((newest?.revision ?? 0) !== expected) return null;
    if (replaces !== undefined && replaces !== known) return null;
    if (hash !== null && object?.bytes.length !== bytes) return null;
    if (object) object.revision = revision;
    this.#rows.delete(path);
    const head = { path, revision, hash, deleted: hash === null, bytes, movedTo, movedAt };
    this.#rows.set(path, { head, seq: ++this.#seq });
    return revision;
  }
}
