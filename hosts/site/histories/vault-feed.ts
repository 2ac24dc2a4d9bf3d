import type { WebSocket } from 'ws';

import type { FeedMessage } from '~/base/sync-protocol';

import type { Session } from '../accounts/site-sessions';
import type { SiteDatabase } from '../store/site-database';

const pingEvery = 30_000;
/** A device that takes nothing any more reads the changes when it comes back. */
const mostUnsent = 8 * 1024 * 1024;
const sessionsAtOnce = 500;

interface Listener {
  readonly session: Session;
  isAlive: boolean;
}

/** The sockets that hear of each vault's changes. */
export class VaultFeed {
  readonly #listeners = new Map<WebSocket, Listener>();
  readonly #vaults = new Map<string, Set<WebSocket>>();
  readonly #timer = setInterval(() => void this.#ping().catch(console.error), pingEvery);

  constructor(readonly db: SiteDatabase) {}

  /** From now on the socket hears of the vault, for as long as its session lives. */
  async welcome(socket: WebSocket, syncId: string, session: Session): Promise<void> {
    const others = this.#vaults.get(syncId) ?? new Set();
    this.#vaults.set(syncId, others.add(socket));
    socket.on('close', () => {
      others.delete(socket);
      if (others.size === 0 && this.#vaults.get(syncId) === others) this.#vaults.delete(syncId);
    });
    await this.followSession(socket, session);
  }

  /** Closes the socket when its session ends, or when nobody is at its other end any more. */
  async followSession(socket: WebSocket, session: Session): Promise<void> {
    const listener: Listener = { session, isAlive: true };
    this.#listeners.set(socket, listener);
    socket.on('pong', () => (listener.isAlive = true));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => this.#listeners.delete(socket));
    // It may have ended before this socket was known here.
    await this.#endDead([[socket, listener]]);
  }

  hasListeners(syncId: string): boolean {
    return this.#vaults.has(syncId);
  }

  tellVault(syncId: string, message: FeedMessage): void {
    const text = JSON.stringify(message);
    for (const socket of this.#vaults.get(syncId) ?? []) {
      if (socket.bufferedAmount > mostUnsent) socket.terminate();
      else socket.send(text);
    }
  }

  /** Closes the sockets whose sessions have ended: all, or those of one user. */
  async lookAgain(userId?: string): Promise<void> {
    const sockets = [...this.#listeners].filter(
      ([, { session }]) => userId === undefined || session.userId === userId,
    );
    await this.#endDead(sockets);
  }

  async #endDead(sockets: readonly (readonly [WebSocket, Listener])[]): Promise<void> {
    for (let at = 0; at < sockets.length; at += sessionsAtOnce) {
      const some = sockets.slice(at, at + sessionsAtOnce);
      const living = await this.db
        .selectFrom('sessions')
        .select('hash')
        .where(
          'hash',
          'in',
          some.map(([, { session }]) => session.hash),
        )
        .where('expires_at', '>', Date.now())
        .execute();
      const hashes = new Set(living.map(({ hash }) => hash));
      for (const [socket, { session }] of some) {
        // Not closed with good manners: nothing more may reach that device.
        if (!hashes.has(session.hash)) socket.terminate();
      }
    }
  }

  close(): void {
    clearInterval(this.#timer);
    for (const socket of this.#listeners.keys()) socket.terminate();
  }

  async #ping(): Promise<void> {
    await this.lookAgain();
    for (const [socket, listener] of this.#listeners) {
      if (!listener.isAlive) {
        socket.terminate();
        continue;
      }
      listener.isAlive = false;
      socket.ping();
    }
  }
}
