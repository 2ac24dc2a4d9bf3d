import { decodeUtf8, encodeUtf8, sha256Hex } from '~/base/bytes';
import { isFileChanged } from '~/base/error-text';
import { makeQueue } from '~/base/queue';

import { readVaultBytes, writeVaultBytes } from '../files/files';
import { keepBroken, mapToObject } from '../files/json-file';
import type { VaultSession } from '../session';

type JsonObject = Readonly<Record<string, unknown>>;

interface Content<Value> {
  readonly session: VaultSession;
  readonly hash: string | null;
  /** The file holds something that can't be read, and that somebody may want back. */
  readonly broken: boolean;
  readonly value: Value;
  /** The file doesn't hold the value yet, since it could not be written. */
  readonly isAhead?: boolean;
}

const mostAttempts = 5;

/**
 * A JSON file of the history. Other windows write it, too, and nobody tells: so each use reads it
 * anew, and a change is made again on what another window left there meanwhile.
 */
export class VersionFile<Value> {
  readonly #inOrder = makeQueue();
  #last: Content<Value> | null = null;

  /**
   * `parse` gets an object or, for a missing or unreadable file, an empty one. `changed` hears of
   * each new value, in the order in which the file had them. With `keepsUnwritten`, a change that
   * can't be written fails, but counts all the same and goes into the file with the next one.
   */
  constructor(
    readonly path: string,
    readonly parse: (json: JsonObject) => Value,
    readonly changed: (value: Value, session: VaultSession) => void,
    readonly options: { readonly keepsUnwritten?: boolean } = {},
  ) {}

  /** A change still waits to be written. */
  get isAhead(): boolean {
    return this.#last?.isAhead === true;
  }

  /** What the file holds now. The value stays the same object until the file changes. */
  read(session: VaultSession): Promise<Value> {
    return this.#inOrder(session.key, async () => (await this.#look(session)).value);
  }

  /** Writes what `change` makes of the value; it may run again, and returns the value to leave it. */
  change(session: VaultSession, change: (value: Value) => Value): Promise<Value> {
    return this.#inOrder(session.key, async () => {
      for (let attempt = 1; ; attempt++) {
        const { hash, broken, value, isAhead } = await this.#look(session);
        const next = change(value);
        if (next === value && !isAhead) return value;
        try {
          if (broken) await keepBroken(this.path, session);
          const bytes = encodeUtf8(JSON.stringify(next, mapToObject, 1));
          const written = await writeVaultBytes(this.path, bytes, hash, session);
          this.#keep({ session, hash: written, broken: false, value: next });
          return next;
        } catch (error) {
          if (isFileChanged(error) && attempt < mostAttempts) continue;
          if (this.options.keepsUnwritten) {
            this.#keep({ session, hash, broken, value: next, isAhead: true });
          }
          throw error;
        }
      }
    });
  }

  async #look(session: VaultSession): Promise<Content<Value>> {
    const last = this.#last?.session === session ? this.#last : null;
    let bytes: Uint8Array | null;
    try {
      bytes = await readVaultBytes(this.path, session);
    } catch (error) {
      // Should somebody have changed it since, the next write finds that out.
      if (last && session.isOpen) return last;
      throw error;
    }
    const hash = bytes && (await sha256Hex(bytes));
    if (last && last.hash === hash) return last;
    const json = bytes ? parseObject(bytes) : {};
    return this.#keep({ session, hash, broken: json === null, value: this.parse(json ?? {}) });
  }

  #keep(content: Content<Value>): Content<Value> {
    this.#last = content;
    this.changed(content.value, content.session);
    return content;
  }
}

/** Null for what is no JSON object. */
function parseObject(bytes: Uint8Array): JsonObject | null {
  const { text, damaged } = decodeUtf8(bytes);
  try {
    const json: unknown = damaged ? null : JSON.parse(text);
    return typeof json === 'object' && !Array.isArray(json) ? { ...json } : null;
  } catch {
    return null;
  }
}
