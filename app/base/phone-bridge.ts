import { fromBase64, toBase64 } from './bytes';
import type { VaultNotice, VeskVault } from './desktop-door';
import { minute } from './durations';
import { fieldsOf, textsOf, type Fields } from './fields';
import { noAnswer } from './no-answer';
import type { NativePort, VeskMobile } from './phone-door';

const cancelled = '선택을 취소했습니다.';
const unreadable = '기기가 보낸 파일을 읽을 수 없습니다. 다시 시도해 주세요.';
const unknownRequest = '지원하지 않는 보관함 요청입니다.';

/** What the user answers may take them some minutes. */
const asksTheUser = new Set(['pick', 'relocate', 'storageGrant']);
const longestUserAnswer = 10 * minute;
const longestAnswer = 2 * minute;

/** Larger files go in pieces of this size. */
const pieceSize = 65_536;

/**
 * Makes `veskMobile` and `veskVault` of the phone shell's port, as if the shell had offered them. Comes
 * before anything that asks for them. Only the site's own page, and none inside a frame, gets them.
 */
export function installPhoneBridge(): void {
  const port = globalThis.VeskNative;
  if (!port || window.top !== window || !isOwnSite()) return;
  const mobile = connectPhone(port);
  const { vault, tellChange } = makePhoneVault(mobile.request);
  window.addEventListener('vesk:vault-change', (event) => {
    if (event instanceof CustomEvent) tellChange(event.detail);
  });
  globalThis.veskMobile = mobile;
  globalThis.veskVault = vault;
  document.documentElement.dataset.platform = 'android';
}

/** The build writes the site's address into the page. */
function isOwnSite(): boolean {
  const site = document.querySelector<HTMLLinkElement>('link[rel="canonical"]');
  return site !== null && new URL(site.href).origin === location.origin;
}

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** Sends requests over the port and brings each answer to the one who asked. */
export function connectPhone(port: NativePort): VeskMobile {
  const waiting = new Map<unknown, Waiting>();
  port.onmessage = ({ data }) => {
    const { id, result, error } = fieldsOf(JSON.parse(String(data)));
    const request = waiting.get(id);
    if (!request) return;
    waiting.delete(id);
    clearTimeout(request.timer);
    if (typeof error !== 'string') request.resolve(result);
    else request.reject(failure(error));
  };
  return {
    request: (action, input = {}) =>
      new Promise((resolve, reject) => {
        const id = crypto.randomUUID();
        const giveUp = () => {
          waiting.delete(id);
          reject(noAnswer('기기 응답을 기다리다 시간이 초과되었습니다. 다시 시도해 주세요.'));
        };
        const timer = setTimeout(
          giveUp,
          asksTheUser.has(action) ? longestUserAnswer : longestAnswer,
        );
        waiting.set(id, { resolve, reject, timer });
        port.postMessage(JSON.stringify({ id, action, input }));
      }),
  };
}

/** A picker that the user closed is no error to tell: its name says so. */
const failure = (text: string): Error =>
  Object.assign(new Error(text), text === cancelled && { name: 'AbortError' });

/** The vaults of the phone. `tellChange` takes what the shell says of changes by others. */
export function makePhoneVault(request: VeskMobile['request']): {
  readonly vault: VeskVault;
  readonly tellChange: (detail: unknown) => void;
} {
  const listeners = new Set<(notice: VaultNotice) => void>();
  /** The token of each watch → the vault's key. */
  const watches = new Map<string, string>();
  let knowsSmallFiles = true;

  /** Nothing when the shell is too old for the request: then the file goes in pieces. */
  const trySmall = async (
    action: string,
    input: Fields,
  ): Promise<{ result: unknown } | undefined> => {
    if (!knowsSmallFiles) return undefined;
    try {
      return { result: await request(action, input) };
    } catch (error) {
      if (!(error instanceof Error) || error.message !== unknownRequest) throw error;
      knowsSmallFiles = false;
      return undefined;
    }
  };

  const read = async (input: Fields): Promise<Uint8Array | null> => {
    const small = await trySmall('readSmall', input);
    if (typeof small?.result === 'string') return fromBase64(small.result);
    if (small && small.result == null) return null;

    const start = await request('readStart', input);
    if (start == null) return null;
    const { transfer, size } = readStart(start);
    try {
      const bytes = new Uint8Array(size);
      for (let offset = 0; offset < size; offset += pieceSize) {
        const piece = fromBase64(String(await request('readChunk', { transfer, offset })));
        // Half a file looks like a whole one that ends in zeros.
        if (piece.length !== Math.min(pieceSize, size - offset)) throw new Error(unreadable);
        bytes.set(piece, offset);
      }
      return bytes;
    } finally {
      release(transfer);
    }
  };

  const write = async ({ bytes, ...input }: Fields): Promise<unknown> => {
    if (!(bytes instanceof Uint8Array)) throw new Error('저장할 내용이 없습니다.');
    const small =
      bytes.length <= pieceSize &&
      (await trySmall('writeSmall', { ...input, data: toBase64(bytes) }));
    if (small) return small.result;

    const transfer = await request('writeStart', { ...input, size: bytes.length });
    try {
      for (let offset = 0; offset < bytes.length; offset += pieceSize) {
        const data = toBase64(bytes.subarray(offset, offset + pieceSize));
        await request('writeChunk', { transfer, offset, data });
      }
      return await request('writeFinish', { transfer });
    } finally {
      release(transfer);
    }
  };

  const release = (transfer: unknown): void =>
    void request('release', { transfer }).catch(() => undefined);

  return {
    vault: {
      async request(operation, input = {}) {
        if (operation === 'read') return read(input);
        if (operation === 'write') return write(input);
        // The shell tells of every vault that is open. Who wants to hear of it is known here.
        if (operation === 'watch') watches.set(String(input.token), String(input.key));
        else if (operation === 'unwatch') watches.delete(String(input.token));
        else return request(operation, input);
        return null;
      },
      onChange(listener) {
        listeners.add(listener);
        return () => void listeners.delete(listener);
      },
    },
    tellChange(detail) {
      const { key, paths } = fieldsOf(detail);
      for (const [token, watched] of watches) {
        if (watched !== key) continue;
        const named = Array.isArray(paths) ? textsOf(paths) : null;
        for (const listener of listeners) listener({ key: watched, token, paths: named });
      }
    },
  };
}

function readStart(answer: unknown): { readonly transfer: unknown; readonly size: number } {
  const { transfer, size } = fieldsOf(answer);
  if (typeof size !== 'number') throw new Error(unreadable);
  return { transfer, size };
}
