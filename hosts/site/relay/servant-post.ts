import { randomUUID } from 'node:crypto';

import type { WebSocket } from 'ws';

import { fieldsOf, jsonIn, textOf } from '~/base/fields';

/** What a phone hears. */
interface PostAnswer {
  readonly ok: boolean;
  readonly lines?: unknown;
  readonly text?: string;
  /** No desktop of this account is there. */
  readonly offline?: true;
  /** Why it failed, in a sentence for the user. */
  readonly error?: string;
}

type PostRequest =
  | { readonly type: 'lines'; readonly servant: string }
  | { readonly type: 'ask'; readonly servant: string; readonly text: string };

const offline: PostAnswer = { ok: false, offline: true };
const silent: PostAnswer = { ok: false, error: 'PC 의 답이 오지 않았어요.' };

/** A desktop that is there says at once that it has heard. */
const signOfLife = 5_000;
const patience = { lines: 10_000, ask: 300_000 };

/** Carries words between phones and desktops of one account. It keeps none of them. */
export class ServantPost {
  /** By account, the one that came last at the end. */
  readonly #desktops = new Map<string, readonly Desktop[]>();

  /** From now on the socket answers what the account's phones ask. */
  welcome(socket: WebSocket, userId: string): void {
    const desktop = new Desktop(socket);
    this.#desktops.set(userId, [...this.#desktopsOf(userId), desktop]);
    socket.on('close', () => {
      const others = this.#desktopsOf(userId).filter((other) => other !== desktop);
      if (others.length > 0) this.#desktops.set(userId, others);
      else this.#desktops.delete(userId);
    });
  }

  /** Has the account's newest desktop answer. Never fails, and may take minutes. */
  async ask(userId: string, request: PostRequest): Promise<PostAnswer> {
    return this.#desktopsOf(userId).at(-1)?.ask(request) ?? offline;
  }

  #desktopsOf(userId: string): readonly Desktop[] {
    return this.#desktops.get(userId) ?? [];
  }
}

interface Waiting {
  /** The desktop has heard, and gets time to answer. */
  readonly goOn: () => void;
  readonly end: (answer: PostAnswer) => void;
}

/** A window that answers, and what it was asked: nobody else can answer that. */
class Desktop {
  readonly #waiting = new Map<string, Waiting>();

  constructor(readonly socket: WebSocket) {
    socket.on('message', (data: Buffer) => this.#hear(data.toString()));
    socket.on('close', () => {
      for (const { end } of this.#waiting.values()) end(offline);
    });
  }

  ask(request: PostRequest): Promise<PostAnswer> {
    const id = randomUUID();
    return new Promise((resolve) => {
      let timer: NodeJS.Timeout | undefined;
      const end = (answer: PostAnswer) => {
        clearTimeout(timer);
        this.#waiting.delete(id);
        resolve(answer);
      };
      const wait = (ms: number, otherwise: PostAnswer) => {
        clearTimeout(timer);
        timer = setTimeout(end, ms, otherwise);
      };
      this.#waiting.set(id, { goOn: () => wait(patience[request.type], silent), end });
      wait(signOfLife, offline);
      this.socket.send(JSON.stringify({ ...request, id }));
    });
  }

  #hear(message: string): void {
    if (message === 'ping') {
      this.socket.send('pong');
      return;
    }
    const { type, id, lines, text, error } = fieldsOf(jsonIn(message));
    const waiting = this.#waiting.get(textOf(id));
    if (type === 'ack') waiting?.goOn();
    else if (type === 'answer') waiting?.end({ ok: true, lines, text: textOf(text) });
    else if (type === 'fail') waiting?.end({ ok: false, error: textOf(error) });
  }
}
