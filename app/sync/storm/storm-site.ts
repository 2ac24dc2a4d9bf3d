import { AsyncResource } from 'node:async_hooks';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { duplexPair, type Duplex } from 'node:stream';

import { fieldsOf, textOf } from '~/base/fields';

import { openApi, type SiteApi } from '../../../hosts/site/site-api';
import { Visitor } from '../../../hosts/site/test-site-visitor';

/** A real site that breaks down and comes back with what it stored. */
export class StormSite {
  readonly origin = 'http://localhost';
  #running: { readonly server: Server; readonly api: SiteApi } | undefined;
  readonly #connections = new Set<Duplex>();
  #folder = '';
  #visits = 0;

  get isUp(): boolean {
    return this.#running !== undefined;
  }

  async start(): Promise<void> {
    if (this.#running) return;
    this.#folder ||= await mkdtemp(join(tmpdir(), 'vesk-storm-'));
    const server = createServer();
    const api = await openApi({ address: this.origin, data: this.#folder, hasProxy: true });
    // What the site does is no part of the page that asked for it, and doesn't end with it.
    server.on('request', AsyncResource.bind(api.answer));
    server.on('upgrade', AsyncResource.bind(api.upgrade));
    this.#running = { server, api };
  }

  /** A line within this process: over a network, what arrives first would be another thing each time. */
  readonly openLine = (): Duplex => {
    const [near, far] = duplexPair();
    near.on('close', () => far.destroy());
    far.on('close', () => {
      near.destroy();
      this.#connections.delete(far);
    });
    this.#connections.add(far);
    if (this.#running) this.#running.server.emit('connection', far);
    else far.destroy();
    return near;
  };

  async stop(): Promise<void> {
    const running = this.#running;
    this.#running = undefined;
    for (const connection of this.#connections) connection.destroy();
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
    const visitor = new Visitor(this.origin, this.openLine);
    // The site limits the tries from one address.
    const headers = { 'x-forwarded-for': `10.0.${this.#visits >> 8}.${this.#visits++ & 255}` };
    const ask = (way: string) =>
      visitor.ask('POST', `/api/auth/${way}/email`, { email, password: 'password' }, headers);
    const made = await ask('sign-up');
    const { fields } = made.status === 200 ? made : await ask('sign-in');
    return { visitor, userId: textOf(fieldsOf(fields.user).id) };
  }
}
