import { decodeUtf8, sha256Hex } from '~/base/bytes';
import { isIndexable } from '~/grammar/scroll-names';
import { fileNameOf } from '~/grammar/vault-paths';
import { readVaultBytes } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

/** A moved scroll may come and go in two passes, the second some seconds after the first. In ms. */
const longestMove = 60_000;
/** So many of the latest arrivals are read to find a scroll that was written in after it moved. */
const mostRead = 20;

interface Arrival {
  readonly path: string;
  readonly hash: string;
  readonly at: number;
  /** Once they were needed. */
  words?: ReadonlySet<string>;
}

/**
 * The scrolls that came from other devices lately. One that was moved there is a new file and a deleted one here.
 */
export class Arrivals {
  #latest: readonly Arrival[] = [];

  constructor(readonly session: VaultSession) {}

  /** Takes up that a scroll came, or that a new version of one did. */
  async note(path: string, bytes: Uint8Array, isNew: boolean): Promise<void> {
    const isKnown = this.#latest.some((arrival) => arrival.path === path);
    if (!isIndexable(path) || !(isNew || isKnown)) return;
    const hash = await sha256Hex(bytes);
    const at = performance.now();
    this.forget(path);
    const recent = this.#latest.filter((arrival) => at - arrival.at < longestMove);
    this.#latest = [...recent, { path, hash, at }];
  }

  /** No other scroll went there. */
  forget(path: string): void {
    this.#latest = this.#latest.filter((arrival) => arrival.path !== path);
  }

  /** Where a scroll went that had this content and is about to be deleted here; null when nothing tells. */
  async placeOf(path: string, hash: string): Promise<string | null> {
    this.forget(path);
    if (this.#latest.length === 0 || !isIndexable(path)) return null;
    const same = this.#latest.filter((arrival) => arrival.hash === hash);
    const isNamesake = (arrival: Arrival) => fileNameOf(arrival.path) === fileNameOf(path);
    const found = same.find(isNamesake) ?? same[0] ?? (await this.#findWrittenOn(path));
    return found?.path ?? null;
  }

  /** The arrival that has most words of the scroll: somebody wrote in it right after moving it. */
  async #findWrittenOn(path: string): Promise<Arrival | undefined> {
    const words = await this.#wordsOf(path);
    let [found, most]: [Arrival | undefined, number] = [undefined, words.size / 2];
    for (const arrival of this.#latest.slice(-mostRead)) {
      const others = (arrival.words ??= await this.#wordsOf(arrival.path));
      const kept = [...words].filter((word) => others.has(word)).length;
      if (kept > most) [found, most] = [arrival, kept];
    }
    return found;
  }

  async #wordsOf(path: string): Promise<ReadonlySet<string>> {
    const bytes = await readVaultBytes(path, this.session);
    return new Set(bytes ? decodeUtf8(bytes).text.match(/\S+/g) : []);
  }
}
