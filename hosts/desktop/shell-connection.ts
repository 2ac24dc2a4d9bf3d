import type { BridgeEvent, ShellBridge } from '~/base/desktop-door';
import type { Fields } from '~/base/fields';
import { noAnswer } from '~/base/no-answer';
import { windowId } from '~/base/window-id';

import { packFrame, readFrame, type Frame } from './frames';
import { proofOf } from './proof';

type Message = Frame['message'];

/** The page's connection with the shell. It is made at the first request, and anew after each break. */
export interface ShellConnection {
  connectBridge(name: string): ShellBridge;
  /** Names the run of the shell that was found last. */
  run(): string;
  /** Hears when the shell was found again: by then it has forgotten what pages told it. */
  onReturn(listener: () => void): () => void;
  /** Hears why the shell is out of reach, when it is, and null when it was found again. */
  onTrouble(listener: (reason: string | null) => void): () => void;
}

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

interface ShellKeys {
  readonly token: string;
  readonly proofKey: string;
}

const gone = 'Vesk 프로그램과 연결이 끊겼습니다. Vesk를 다시 켜면 이 창이 이어서 저장합니다.';
const replaced =
  '이 창은 Vesk와 다시 이어질 수 없습니다. 창을 닫고 Vesk를 다시 열어 주세요. 저장하지 못한 글은 새 창이 이어받습니다.';

/** How long a program may take to prove that it is the shell, and how often the page looks for it, in ms. */
const proofTime = 10_000;
const searchInterval = 2_000;

export function connectShell(keys: ShellKeys): ShellConnection {
  const waiting = new Map<unknown, Waiting>();
  const bridges = new Map<string, Set<(event: BridgeEvent) => void>>();
  const returned = new Set<() => void>();
  const troubled = new Set<(reason: string | null) => void>();
  let connection: Promise<WebSocket> | undefined;
  let run = '';
  let lastId = 0;

  const hear = ({ message, bytes }: Frame) => {
    const { id, bridge, event, payload, error, result } = message;
    if (typeof event === 'string') {
      for (const listener of bridges.get(String(bridge)) ?? []) listener({ event, payload });
      return;
    }
    const request = waiting.get(id);
    waiting.delete(id);
    if (typeof error === 'string') request?.reject(new Error(error));
    else request?.resolve(bytes ?? result);
  };

  const lose = () => {
    connection = undefined;
    for (const request of waiting.values()) request.reject(noAnswer(gone));
    waiting.clear();
    for (const listener of troubled) listener(gone);
    setTimeout(search, searchInterval);
  };

  const connect = async (): Promise<WebSocket> => {
    const { socket, run: found } = await findShell(keys);
    const isReturn = run !== '';
    run = found;
    socket.onmessage = ({ data }) => hear(readFrame(new Uint8Array(data)));
    socket.onclose = lose;
    if (isReturn) {
      for (const listener of troubled) listener(null);
      // They make requests, which wait for this connection.
      queueMicrotask(() => returned.forEach((listener) => listener()));
    }
    return socket;
  };

  const reach = () => {
    connection ??= connect().catch((error: unknown) => {
      connection = undefined;
      throw error;
    });
    return connection;
  };
  const search = () => {
    reach().catch((error: Error) => {
      for (const listener of troubled) listener(error.message);
      setTimeout(search, searchInterval);
    });
  };

  const ask = async (bridge: string, operation: string, { bytes, ...input }: Fields = {}) => {
    const socket = await reach();
    return new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      const message = { id, bridge, operation, input };
      socket.send(packFrame({ message, bytes: bytes instanceof Uint8Array ? bytes : null }));
    });
  };

  const listenTo =
    <Listener>(listeners: Set<Listener>) =>
    (listener: Listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    };

  return {
    run: () => run,
    onReturn: listenTo(returned),
    onTrouble: listenTo(troubled),
    connectBridge(bridge) {
      const listeners = bridges.get(bridge) ?? new Set();
      bridges.set(bridge, listeners);
      return {
        onEvent: listenTo(listeners),
        request: (operation, input) => ask(bridge, operation, input),
      };
    },
  };
}

/**
 * Connects with whatever listens where this page came from. It gets the token only after it has proved
 * that it is a shell that knows this page.
 */
async function findShell({
  token,
  proofKey,
}: ShellKeys): Promise<{ socket: WebSocket; run: string }> {
  const socket = new WebSocket(`ws://${location.host}/shell`);
  socket.binaryType = 'arraybuffer';
  const timer = setTimeout(() => socket.close(), proofTime);
  const closed = new Promise<never>((_resolve, reject) => {
    socket.onclose = () => reject(new Error(gone));
  });
  const ask = (message: Message) => {
    socket.send(packFrame({ message, bytes: null }));
    const answer = new Promise<Message>((resolve) => {
      socket.onmessage = ({ data }) => resolve(readFrame(new Uint8Array(data)).message);
    });
    return Promise.race([answer, closed]);
  };
  try {
    await Promise.race([new Promise((resolve) => (socket.onopen = resolve)), closed]);
    const question = crypto.randomUUID();
    const { proof } = await ask({ question });
    if (proof !== (await proofOf(proofKey, question, location.host))) throw new Error();
    const { run } = await ask({ token, page: windowId() });
    if (typeof run !== 'string') throw new Error();
    return { socket, run };
  } catch {
    socket.close();
    throw new Error((await isPortTaken()) ? replaced : gone);
  } finally {
    clearTimeout(timer);
  }
}

/** Whether any program listens where this page came from. It learns nothing. */
const isPortTaken = (): Promise<boolean> =>
  fetch('/alive.js', { cache: 'no-store', signal: AbortSignal.timeout(proofTime) }).then(
    () => true,
    (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError',
  );
