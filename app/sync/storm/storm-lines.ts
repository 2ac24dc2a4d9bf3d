import { vi } from 'vitest';
import { WebSocket as NodeSocket } from 'ws';

import { decodeUtf8, encodeUtf8 } from '~/base/bytes';
import type { Vault } from '~/vault/back-ends/back-end';
import type { MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { withoutCase } from '~/vault/back-ends/test-without-case';
import type { StormBrowser, StormPage } from '~/vault/storm/storm-browser';
import { moveStoredFolder, wait, type Luck } from '~/vault/storm/storm-weather';

import type { Visitor } from '../../../hosts/site/test-site-visitor';
import type { StormSite } from './storm-site';

export type Letter = 'a' | 'b';

export interface Device {
  readonly name: string;
  readonly vaults: Readonly<Record<Letter, MemoryVault>>;
  /** Its disk takes names for one that differ only in case. */
  readonly isCaseless: boolean;
  /** Its pages hear what other programs change, and move folders in one step. */
  readonly hasShell: boolean;
  /** By how many ms its clock goes wrong. */
  readonly ahead: number;
  /** Its browser, signed in. */
  visitor: Visitor;
  userId: string;
  isOffline: boolean;
  /** Until then, by `performance.now()`, its pages stand still, as a phone lets them. */
  frozenUntil: number;
}

interface Surroundings {
  readonly site: StormSite;
  readonly browser: StormBrowser;
  readonly luck: Luck;
  note(text: string): void;
}

interface Place {
  readonly device: Device;
  readonly page: StormPage;
}

/** A clock that goes wrong by so many ms. */
function wrongClock(clock: DateConstructor, ms: number): DateConstructor {
  const now = () => clock.now() + ms;
  return new Proxy(clock, {
    construct: (_clock, parts: readonly number[]) =>
      Reflect.construct(clock, parts.length > 0 ? parts : [now()]),
    get: (_clock, name) => (name === 'now' ? now : Reflect.get(clock, name)),
  });
}

const never = new Promise<never>(() => undefined);

function failToFetch(): never {
  throw new TypeError('Failed to fetch');
}

/** What lies between pages and the site, and between pages and their disks. */
export class StormLines {
  readonly #world: Surroundings;
  readonly #places = new Map<EventTarget, Place>();
  readonly #sockets = new Set<Place & { readonly socket: NodeSocket }>();
  #asking = 0;
  /** The share of commits whose answer gets lost. */
  #losses = 0.2;
  /** The share of requests that get no answer for minutes. */
  #hangs = 0.01;

  constructor(world: Surroundings) {
    this.#world = world;
    vi.stubGlobal('location', { origin: world.site.origin });
    vi.stubGlobal('fetch', (address: string, request: RequestInit) => this.#ask(address, request));
    vi.stubGlobal('WebSocket', this.#socketType());
    this.#setClocks();
  }

  /** Each device goes by a clock of its own. */
  #setClocks(): void {
    const clock = Date;
    vi.stubGlobal('Date', clock);
    Object.defineProperty(globalThis, 'Date', {
      configurable: true,
      get: () => {
        const ahead = this.#places.get(window)?.device.ahead ?? 0;
        return ahead === 0 ? clock : wrongClock(clock, ahead);
      },
    });
  }

  /** The site is at work: meanwhile no time may pass. */
  get isBusy(): boolean {
    return this.#asking > 0;
  }

  addPage(device: Device, page: StormPage): void {
    this.#places.set(page.window, { device, page });
  }

  endPage(page: StormPage): void {
    for (const entry of this.#sockets) if (entry.page === page) entry.socket.terminate();
  }

  cutOff(device: Device): void {
    device.isOffline = true;
    for (const entry of this.#sockets) if (entry.device === device) entry.socket.terminate();
  }

  mend(): void {
    this.#losses = this.#hangs = 0;
  }

  /** Signs the device in again. */
  async renewSession(device: Device, email: string): Promise<void> {
    this.#asking++;
    Object.assign(device, await this.#world.site.signIn(email));
    this.#asking--;
  }

  /** A vault as a page of its device reaches it. */
  vaultFor(device: Device, page: StormPage, letter: Letter): Vault {
    const stored = device.vaults[letter];
    const vault = device.isCaseless ? withoutCase(stored) : stored;
    const reach = async <Result>(work: () => Promise<Result>, what = ''): Promise<Result> => {
      await this.#awake(device, page);
      const result = await work();
      if (what !== '') this.#world.note(`  ${page.id} ${device.name}:${letter}/${what}`);
      await this.#awake(device, page);
      return result;
    };
    const shell: Partial<Vault> = {
      watch: (changed) =>
        stored.watch?.(
          (paths) => page.isOver || this.#world.browser.run(page, () => changed(paths)),
        ) ?? Promise.resolve(() => undefined),
      moveDir: (from, to) =>
        reach(async () => moveStoredFolder(stored, from, to), `${from}/ is at ${to}/`),
    };
    return {
      ...vault,
      watch: undefined,
      ...(device.hasShell && shell),
      list: () => reach(() => vault.list()),
      read: (path) => reach(() => vault.read(path)),
      write: (path, bytes, expected) =>
        reach(
          () => vault.write(path, bytes, expected),
          `${path} = ${JSON.stringify(decodeUtf8(bytes.subarray(0, 500)).text)}`,
        ),
      remove: (path, expected) => reach(() => vault.remove(path, expected), `${path} is gone`),
    };
  }

  async #awake(device: Device, page: StormPage): Promise<void> {
    await wait(this.#world.luck.below(20));
    while (performance.now() < device.frozenUntil) {
      await wait(device.frozenUntil - performance.now());
    }
    if (page.isOver) await never;
  }

  async #ask(address: string, { method = 'GET', body, signal }: RequestInit): Promise<Response> {
    const { site, luck, note } = this.#world;
    const { device, page } = this.#places.get(window) ?? failToFetch();
    const path = address.slice(site.origin.length);
    await this.#awake(device, page);
    if (luck.chance(this.#hangs)) {
      note(`  ${page.id} waits for ${path.split('/')[5] ?? path}`);
      await new Promise<void>((resolve) => {
        setTimeout(resolve, luck.below(400_000));
        signal?.addEventListener('abort', () => resolve());
      });
    }
    signal?.throwIfAborted();
    const isCommit = path.endsWith('/commit');
    const isLost = isCommit && luck.chance(this.#losses);
    if (device.isOffline || !site.isUp || (isLost && luck.chance(0.3))) failToFetch();

    const isText = typeof body === 'string';
    const headers = isText ? { 'content-type': 'application/json' } : undefined;
    this.#asking++;
    const answer = await device.visitor
      .ask(method, path, isText ? encodeUtf8(body) : (body ?? undefined), headers)
      .catch(failToFetch)
      .finally(() => this.#asking--);
    if (isCommit) note(`  ${page.id} commits: ${isLost ? 'lost' : answer.bytes.toString()}`);
    if (isLost && luck.chance(0.5)) {
      device.frozenUntil = performance.now() + luck.below(luck.chance(0.1) ? 300_000 : 20_000);
    }
    await this.#awake(device, page);
    if (isLost || device.isOffline) failToFetch();
    return new Response(new Uint8Array(answer.bytes), {
      status: answer.status,
      headers: { 'Content-Type': answer.headers['content-type'] ?? '' },
    });
  }

  #socketType() {
    const [places, sockets] = [this.#places, this.#sockets];
    const { browser, site } = this.#world;
    return class {
      readonly #entry: Place & { readonly socket: NodeSocket };
      constructor(address: string, protocol: string) {
        const place = places.get(window) ?? failToFetch();
        const headers = { cookie: place.device.visitor.cookie, origin: site.origin };
        const socket = new NodeSocket(address, protocol, {
          headers,
          createConnection: site.openLine,
        });
        this.#entry = { ...place, socket };
        sockets.add(this.#entry);
        socket.on('error', () => undefined);
        socket.on('close', () => sockets.delete(this.#entry));
        if (place.device.isOffline) socket.terminate();
      }
      addEventListener(type: 'message' | 'error' | 'close', hear: (event: unknown) => void): void {
        const { device, page, socket } = this.#entry;
        socket.addEventListener(type, (event: unknown) => {
          const arrives = !page.isOver && !(type === 'message' && device.isOffline);
          if (arrives) browser.run(page, () => hear(event));
        });
      }
      close(): void {
        this.#entry.socket.terminate();
      }
    };
  }
}
