import { randomUUID } from 'node:crypto';
import { mkdir, rename } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

import { sha256Hex } from '~/base/bytes';
import { fieldsOf, type Fields } from '~/base/fields';
import { runPool } from '~/base/pool';

import type { Page } from '../desktop/bridge';
import { keyOfPlace, KnownVaults } from '../desktop/files/known-vaults';
import { makeVaultBridge } from '../desktop/files/vault-bridge';

type Action = (input: Fields) => Promise<unknown>;

export interface PhoneVaultOptions {
  /** Stands for the phone's storage. */
  readonly home: string;
  readonly askForFolder: () => Promise<string | null>;
  /** Hears which files of an open vault others changed. */
  readonly tellChange: (change: { readonly key: string; readonly paths: unknown }) => void;
  /** The user allowed the app to use all files. */
  readonly mayUseAllFiles: boolean;
}

/** Bytes on their way, in pieces that the port can carry. */
interface Transfer {
  readonly bytes: Buffer;
  /** What is written with them at the end. */
  readonly target?: Fields;
}

const pieceSize = 65_536;
/** What phones don't do, or do in another way than desktops. */
const notHere = new Set([
  'watch',
  'unwatch',
  'moveDir',
  'moveFile',
  'keepContents',
  'saves',
  'reveal',
  'read',
  'write',
]);

interface PhoneVault {
  /** Answers what the page asks of the phone's vaults. */
  readonly actionOf: (name: string) => Action;
  close(): void;
}

/** The vaults of a phone. They lie in folders, as on a desktop. */
export function makePhoneVault(options: PhoneVaultOptions): PhoneVault {
  const { home, tellChange } = options;
  const insideApp = join(home, 'app');
  const shared = join(home, 'Documents', 'Vesk');
  const known = new KnownVaults(join(insideApp, 'vaults.json'));
  const askForFolder = async () => {
    const folder = await options.askForFolder();
    if (folder === null) throw new Error('선택을 취소했습니다.');
    return folder;
  };
  const isInside = (place: string) => place.startsWith(insideApp + sep);
  const folders = makeVaultBridge({
    known,
    accounts: join(insideApp, 'accounts'),
    askForFolder,
    shownPath: (place) => (isInside(place) ? undefined : relative(home, place)),
  });
  const transfers = new Map<unknown, Transfer>();
  let mayUseAllFiles = options.mayUseAllFiles;

  const whenGone: (() => void)[] = [];
  const tell: Page['tell'] = (_event, payload) => {
    const { token, paths } = fieldsOf(payload);
    tellChange({ key: String(token), paths });
  };
  const page: Page = {
    id: 'phone',
    tell,
    tellAll: tell,
    whenDone: async () => undefined,
    signal: new AbortController().signal,
    onGone: (listener) => void whenGone.push(listener),
  };
  const ask = (operation: string, input: Fields) => folders.answer(operation, input, page);
  const read = async (input: Fields): Promise<Buffer | null> => {
    const bytes = await ask('read', input);
    return bytes instanceof Uint8Array ? Buffer.from(bytes) : null;
  };
  const begin = (transfer: Transfer) => {
    const id = randomUUID();
    transfers.set(id, transfer);
    return id;
  };
  const find = ({ transfer }: Fields): Transfer => {
    const found = transfers.get(transfer);
    if (!found) throw new Error('이 파일은 더 주고받을 수 없습니다. 다시 시도해 주세요.');
    return found;
  };

  /** The phone tells of every vault that is open, without being asked. */
  const opened = async (record: unknown): Promise<unknown> => {
    const { key } = Object(record);
    if (typeof key === 'string') await ask('watch', { key, token: key });
    return record;
  };
  const move = async (key: unknown, folder: string): Promise<unknown> => {
    const vault = await known.find(String(key));
    if (!vault) throw new Error('이 볼트는 열려 있지 않습니다. 다시 열어 주세요.');
    await ask('unwatch', { key, token: key });
    const path = join(folder, vault.name);
    await mkdir(folder, { recursive: true });
    await rename(vault.path, path);
    await known.forget(vault.key);
    await known.remember({ ...vault, key: keyOfPlace(path), path });
    return opened(await ask('openRecent', { key: keyOfPlace(path) }));
  };

  const actions: Readonly<Record<string, Action>> = {
    readSmall: async (input) => (await read(input))?.toString('base64') ?? null,
    async readStart(input) {
      const bytes = await read(input);
      return bytes && { transfer: begin({ bytes }), size: bytes.length };
    },
    async readChunk(input) {
      const offset = Number(input.offset);
      return find(input)
        .bytes.subarray(offset, offset + pieceSize)
        .toString('base64');
    },
    writeSmall: ({ data, ...input }) =>
      ask('write', { ...input, bytes: Buffer.from(String(data), 'base64') }),
    writeStart: async ({ size, ...target }) => begin({ bytes: Buffer.alloc(Number(size)), target }),
    async writeChunk(input) {
      find(input).bytes.set(Buffer.from(String(input.data), 'base64'), Number(input.offset));
    },
    writeFinish(input) {
      const { bytes, target } = find(input);
      return ask('write', { ...target, bytes });
    },
    release: async ({ transfer }) => void transfers.delete(transfer),
    async hashes({ key, paths }) {
      const times = Object(await ask('stat', { key, paths }));
      const stamps: Record<string, { readonly h: string; readonly m: number }> = {};
      await runPool(Object.keys(times), 8, async (path) => {
        const bytes = await read({ key, path });
        if (bytes) stamps[path] = { h: await sha256Hex(bytes), m: times[path] };
      });
      return stamps;
    },

    pick: async (input) => opened(await ask('pick', input)),
    openRecent: async (input) => opened(await ask('openRecent', input)),
    managed: async (input) => opened(await ask('managed', input)),
    async restore(input) {
      const [last] = await known.all();
      if (last && !isInside(last.path) && !mayUseAllFiles) {
        throw new Error('휴대폰 폴더의 보관함을 열려면 "모든 파일 접근"이 필요합니다.');
      }
      if (last && isInside(last.path) && mayUseAllFiles) return move(last.key, shared);
      return opened(await ask('restore', input));
    },
    storageStatus: async () => ({ supported: true, ready: mayUseAllFiles, base: 'Documents/Vesk' }),
    async storageGrant() {
      mayUseAllFiles = true;
      return true;
    },
    relocate: async ({ key }) => move(key, await askForFolder()),
  };
  return {
    actionOf(name) {
      const own = Object.hasOwn(actions, name) ? actions[name] : undefined;
      return own ?? (notHere.has(name) ? unknownAction : (input) => ask(name, input));
    },
    close() {
      for (const listener of whenGone) listener();
    },
  };
}

export const unknownAction: Action = async () => {
  throw new Error('지원하지 않는 보관함 요청입니다.');
};
