import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import type { ViewRecord } from '~/base/desktop-door';

import { createFile, hasCode } from './whole-file';

/** A window as the shell opened it. The main one has no view. */
export interface ShellWindow {
  readonly view?: ViewRecord;
}

/**
 * Tells by its token which window a page was opened as. A token says so itself, signed with a key that
 * the shell keeps: so its next run knows windows that are still open.
 */
export class WindowTokens {
  readonly #file: string;
  readonly #key: string;

  private constructor(file: string, key: string) {
    this.#file = file;
    this.#key = key;
  }

  /** Takes the key from this file, which only the user may read, or makes one. */
  static async open(file: string): Promise<WindowTokens> {
    const read = () => readFile(file, 'utf8');
    const key = await read().catch(async (error: unknown) => {
      if (!hasCode(error, 'ENOENT')) throw error;
      await mkdir(dirname(file), { recursive: true, mode: 0o700 });
      const newKey = Buffer.from(randomBytes(32).toString('base64url'));
      await createFile(file, newKey, 0o600).catch((failure: unknown) => {
        if (!hasCode(failure, 'EEXIST')) throw failure;
      });
      return read();
    });
    return new WindowTokens(file, key);
  }

  make(window: ShellWindow): string {
    const content = Buffer.from(JSON.stringify(window)).toString('base64url');
    return `${content}.${this.#sign(`window ${content}`)}`;
  }

  /** Nothing for a token that wasn't made with this key. */
  read(token: string): ShellWindow | null {
    const [content = '', signature = ''] = token.split('.');
    const right = Buffer.from(this.#sign(`window ${content}`));
    const given = Buffer.from(signature);
    if (given.length !== right.length || !timingSafeEqual(given, right)) return null;
    return JSON.parse(Buffer.from(content, 'base64url').toString());
  }

  /** Pages get it when they are loaded, and know the shell again by it. */
  get proofKey(): string {
    return this.#sign('proof');
  }

  /** What the shell is shown when the same user starts it again. It opens nothing else. */
  get summons(): string {
    return this.#sign('summons');
  }

  /** When no window is left, none has to be known again. */
  async forget(): Promise<void> {
    await rm(this.#file, { force: true });
  }

  #sign(content: string): string {
    return createHmac('sha256', this.#key).update(content).digest('base64url');
  }
}
