import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { fieldsOf, textOf } from '~/base/fields';

import { listen } from '../../../hosts/site/loopback';
import { openApi, type SiteApi } from '../../../hosts/site/site-api';
import { Visitor } from '../../../hosts/site/test-site-visitor';

/** A real site that breaks down and comes back with what it stored. */
export class StormSite {
  #running: { readonly server: Server; readonly api: SiteApi } | undefined;
  #port = 0;
  #folder = '';
  #visits = 0;

  get origin(): string {
    return `http://localhost:${this.#port}`;
  }

  get isUp(): boolean {
    return this.#running !== undefined;
  }

  async start(): Promise<void> {
    if (this.#running) return;
    this.#folder ||= await mkdtemp(join(tmpdir(), 'vesk-storm-'));
    const server = createServer();
    this.#port = await listen(server, this.#port, '127.0.0.1');
    const api = await openApi({ address: this.origin, data: this.#folder, hasProxy: true });
    server.on('request', api.answer).on('upgrade', api.upgrade);
    this.#running = { server, api };
  }

  async stop(): Promise<void> {
    const running = this.#running;
    this.#running = undefined;
    running?.server.closeAllConnections();
    running?.server.close();
    await running?.api.close();
  }

  /** Loses all that was stored. */
  async clear(): Promise<void> {
    await this.stop();
    await rm(this.#folder, { recursive: true });
    this.#folder = '';
  }

  /** A browser that is signed in, to an account that is made where there is none. */
  async signIn(email: string): Promise<{ readonly visitor: Visitor; readonly userId: string }> {
    const visitor = new Visitor(this.origin);
    // The site limits the tries from one address.
    const headers = { 'x-forwarded-for': `10.0.${this.#visits >> 8}.${this.#visits++ & 255}` };
    const ask = (way: string) =>
      visitor.ask('POST', `/api/auth/${way}/email`, { email, password: 'password' }, headers);
    const made = await ask('sign-up');
    const { fields } = made.status === 200 ? made : await ask('sign-in');
    return { visitor, userId: textOf(fieldsOf(fields.user).id) };
  }
}
