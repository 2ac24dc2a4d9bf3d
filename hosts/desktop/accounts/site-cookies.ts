import { readFile, rm } from 'node:fs/promises';

import { fieldsOf, isRecord, textOf } from '~/base/fields';
import { makeQueue } from '~/base/queue';

import { keepPrivately } from '../private-file';

/**
 * What the site gave the user's browser to know it by, such as the session. The shell keeps that itself, in a
 * file that only the user may read: a browser would show it to every program that listens on this computer.
 */
export class SiteCookies {
  readonly #file: string;
  readonly #site: string;
  readonly #values: Map<string, string>;
  readonly #inTurn = makeQueue();

  private constructor(file: string, site: string, values: Map<string, string>) {
    this.#file = file;
    this.#site = site;
    this.#values = values;
  }

  /** Those of another site are not for this one. */
  static async open(file: string, site: string): Promise<SiteCookies> {
    const values = new Map<string, string>();
    try {
      const saved = fieldsOf(JSON.parse(await readFile(file, 'utf8')));
      if (saved.site === site && isRecord(saved.cookies)) {
        for (const [name, value] of Object.entries(saved.cookies)) values.set(name, textOf(value));
      }
    } catch {
      // The user signs in again.
    }
    return new SiteCookies(file, site, values);
  }

  /** For the next request to the site; nothing while nobody is signed in. */
  get header(): string | undefined {
    if (this.#values.size === 0) return undefined;
    return Array.from(this.#values, ([name, value]) => `${name}=${value}`).join('; ');
  }

  /** Takes over what the site's answer says in these headers. */
  follow(headers: readonly string[] = []): void {
    const before = this.header;
    for (const line of headers) {
      const [pair = '', ...rules] = line.split(';');
      const [, name = '', value = ''] = /^\s*([^=]+)=(.*?)\s*$/.exec(pair) ?? [];
      const isOver = value === '' || rules.some((rule) => /^\s*max-age=0\s*$/i.test(rule));
      if (isOver) this.#values.delete(name);
      else this.#values.set(name, value);
    }
    if (this.header !== before) void this.#inTurn('file', () => this.#save()).catch(console.error);
  }

  /** Completes when all is in the file. */
  saved(): Promise<void> {
    return this.#inTurn('file', async () => undefined);
  }

  async #save(): Promise<void> {
    if (this.#values.size === 0) return rm(this.#file, { force: true });
    const saved = { site: this.#site, cookies: Object.fromEntries(this.#values) };
    await keepPrivately(this.#file, `${JSON.stringify(saved)}\n`);
  }
}
