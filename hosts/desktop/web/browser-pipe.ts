import { spawn } from 'node:child_process';

import { fieldsOf, type Fields } from '~/base/fields';

/** What the browser tells without being asked: of one page, or without a session of itself. */
export interface BrowserEvent {
  readonly method: string;
  readonly params: Fields;
  readonly session?: string;
}

/** A browser without a window, worked by the commands of its DevTools protocol. */
export interface BrowserPipe {
  /** Fails when the browser refuses or is gone, and when the page doesn't answer for ten seconds. */
  send(method: string, params?: Fields, session?: string): Promise<Fields>;
  /** Completes when the browser has ended, for whatever reason. */
  readonly ended: Promise<void>;
  close(): void;
}

interface Waiting {
  readonly resolve: (result: Fields) => void;
  readonly reject: (error: Error) => void;
  readonly timer: NodeJS.Timeout;
}

const longestAnswer = 10_000;
const gone = '웹 탭의 브라우저가 꺼졌어요. 다시 해 보세요.';
export const silent = '페이지가 답하지 않아요. 새로 고치거나 다른 주소를 열어 보세요.';

/**
 * Starts the program. It is reached through a pipe, which no other program can open as it could a port, and
 * ends with the pipe: also when the shell was killed.
 */
export function openBrowserPipe(
  program: string,
  options: readonly string[],
  hear: (event: BrowserEvent) => void,
): BrowserPipe {
  const browser = spawn(
    program,
    [
      '--headless',
      '--remote-debugging-pipe',
      '--no-startup-window',
      '--no-first-run',
      '--no-default-browser-check',
      '--lang=ko-KR',
      '--accept-lang=ko-KR,ko,en',
      // Else commands go to the next page before it has come, and none ends a script that keeps it away.
      '--disable-features=RenderDocument',
      ...options,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const [, , , input, output] = browser.stdio;
  const waiting = new Map<unknown, Waiting>();
  let lastId = 0;
  let isOpen = true;

  const settle = (id: unknown): Waiting | undefined => {
    const request = waiting.get(id);
    waiting.delete(id);
    clearTimeout(request?.timer);
    return request;
  };
  const take = (text: string) => {
    const { id, method, params, sessionId, result, error } = fieldsOf(JSON.parse(text));
    if (typeof method === 'string') {
      const session = typeof sessionId === 'string' && { session: sessionId };
      hear({ method, params: fieldsOf(params), ...session });
    } else if (error) settle(id)?.reject(new Error(String(fieldsOf(error).message)));
    else settle(id)?.resolve(fieldsOf(result));
  };

  let unfinished = '';
  if (output && 'setEncoding' in output) {
    output.setEncoding('utf8');
    output.on('data', (piece: string) => {
      const texts = (unfinished + piece).split('\0');
      unfinished = texts.pop() ?? '';
      texts.forEach(take);
    });
  }
  // What fails on the way to a browser that is ending is told by its end.
  for (const stream of [input, output]) stream?.on('error', () => undefined);

  const ended = new Promise<void>((resolve) => {
    const end = () => {
      isOpen = false;
      for (const id of waiting.keys()) settle(id)?.reject(new Error(gone));
      resolve();
    };
    browser.once('exit', end);
    browser.once('error', end);
  });

  return {
    ended,
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (!isOpen || !input || !('write' in input)) {
          reject(new Error(gone));
          return;
        }
        const id = ++lastId;
        const timer = setTimeout(() => settle(id)?.reject(new Error(silent)), longestAnswer);
        waiting.set(id, { resolve, reject, timer });
        input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      }),
    close() {
      if (input && 'end' in input) input.end();
    },
  };
}
