import type { WebSocket } from 'ws';

import { minute } from '~/base/durations';
import type { FeedMessage } from '~/base/sync-protocol';

import type { Session } from '../accounts/site-sessions';
import { noteFailure } from '../store/database-away';
import type { SiteDatabase } from '../store/site-database';

const pingEvery = 30_000;
const lookEvery = 5_000;
/** A device that takes nothing any more reads the changes when it comes back. */
const mostUnsent = 8 * 1024 * 1024;
/** Whoever goes on asking without reading the answers would fill the memory. */
const mostUnread = 256 * 1024;
const idsAtOnce = 500;

/**
 * In ms. After some minutes a device is sent to come anew, and the balancer leads it to the machine that has its
 * account now; after the shortest stay, where another machine is known to have it.
 */
const shortestStay = 30_000;
const usualStay = 2 * minute;
const longestStay = 4 * minute;
/** "Service restart": the device is expected back at once. */
export const comeAgain = 1012;

interface Listener {
  readonly session: Session;
  readonly since: number;
  /** When it is sent to come anew, unless it is busy. */
  end: number;
  readonly isBusy: () => boolean;
  isAlive: boolean;
}

interface Vault {
  readonly sockets: Set<WebSocket>;
  /** The newest place in its history that was told here. */
  seq: number;
}

/** The sockets that hear of each vault's changes. */
export class VaultFeed {
  readonly #listeners = new Map<WebSocket, Listener>();
  readonly #vaults = new Map<string, Vault>();
  readonly #timers = [setInterval(() => void this.#ping().catch(noteFailure), pingEvery)];
  #isLooking = false;

  /** With neighbours, other machines may take commits to the same vaults. */
  constructor(
    readonly db: SiteDatabase,
    readonly hasNeighbours: boolean,
  ) {
    if (!hasNeighbours) return;
    this.#timers.push(setInterval(() => void this.#lookAround().catch(noteFailure), lookEvery));
  }

  /** From now on the socket hears of the vault, for as long as its session lives. */
  async welcome(socket: WebSocket, syncId: string, session: Session): Promise<void> {
    const vault = this.#vaults.get(syncId) ?? { sockets: new Set(), seq: 0 };
    this.#vaults.set(syncId, vault);
    vault.sockets.add(socket);
    socket.on('close', () => {
      vault.sockets.delete(socket);
      if (vault.sockets.size === 0 && this.#vaults.get(syncId) === vault) {
        this.#vaults.delete(syncId);
      }
    });
    await this.followSession(socket, session);
    // A device that comes back looks at once.
    const [seq = 0] = (await this.#newestPlaces([syncId])).values();
    // Its neighbours may not know either what another machine took.
    if (seq > vault.seq) this.tellVault(syncId, lookAt(seq));
    else socket.send(JSON.stringify(lookAt(seq)));
  }

  /**
   * Closes the socket when its session ends, or when nobody is at its other end any more. One that is busy isn't
   * sent to another machine.
   */
  async followSession(
    socket: WebSocket,
    session: Session,
    isBusy: () => boolean = () => false,
  ): Promise<void> {
    const since = performance.now();
    // Not all at once.
    const end = since + usualStay + Math.random() * (longestStay - usualStay);
    const listener: Listener = { session, since, end, isBusy, isAlive: true };
    this.#listeners.set(socket, listener);
    const hear = () => {
      if (socket.bufferedAmount > mostUnread) socket.terminate();
    };
    socket.on('message', hear);
    socket.on('ping', hear);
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
    const vault = this.#vaults.get(syncId);
    if (!vault) return;
    vault.seq = Math.max(vault.seq, message.seq);
    const text = JSON.stringify(message);
    for (const socket of vault.sockets) {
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
    for (let at = 0; at < sockets.length; at += idsAtOnce) {
      const some = sockets.slice(at, at + idsAtOnce);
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
    for (const timer of this.#timers) clearInterval(timer);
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

  async #lookAround(): Promise<void> {
    if (this.#isLooking) return;
    this.#isLooking = true;
    try {
      const moved = await this.#tellOthersChanges();
      const now = performance.now();
      for (const [socket, listener] of this.#listeners) {
        const { session, since, isBusy } = listener;
        if (moved.has(session.userId)) listener.end = Math.min(listener.end, since + shortestStay);
        if (listener.end <= now && !isBusy()) socket.close(comeAgain);
      }
    } finally {
      this.#isLooking = false;
    }
  }

  /** Tells of what other machines took. Resolves to the users whom the balancer sends there. */
  async #tellOthersChanges(): Promise<ReadonlySet<string | undefined>> {
    const moved = new Set<string | undefined>();
    const vaults = [...this.#vaults.keys()];
    for (let at = 0; at < vaults.length; at += idsAtOnce) {
      const places = await this.#newestPlaces(vaults.slice(at, at + idsAtOnce));
      for (const [syncId, seq] of places) {
        const vault = this.#vaults.get(syncId);
        if (!vault || seq <= vault.seq) continue;
        this.tellVault(syncId, lookAt(seq));
        for (const socket of vault.sockets) moved.add(this.#listeners.get(socket)?.session.userId);
      }
    }
    return moved;
  }

  /** The newest place in each vault's history. */
  async #newestPlaces(syncIds: readonly string[]): Promise<ReadonlyMap<string, number>> {
    const vaults = await this.db
      .selectFrom('vaults')
      .select(['sync_id', 'seq'])
      .where('sync_id', 'in', syncIds)
      .execute();
    return new Map(vaults.map(({ sync_id, seq }) => [sync_id, seq]));
  }
}

/** Has devices that aren't there yet read the history themselves. */
const lookAt = (seq: number): FeedMessage => ({ rows: [], seq, before: seq });
