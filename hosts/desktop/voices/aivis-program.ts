import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

import { listen } from '../../site/loopback';
import { asGroup, endGroup } from '../program-groups';

/** One run of the engine's program. */
export interface EngineRun {
  /** Where it can be asked, once it can. Fails with a sentence for the user. */
  readonly ready: Promise<{ readonly address: string; readonly version: string }>;
  /** Completes when it has ended, by itself or by `end`. Never fails. */
  readonly ended: Promise<unknown>;
  end(): void;
}

/** How long it may take to get ready, in ms. */
const startingTime = 90_000;

/**
 * Starts the program that it is given, and ends with it. The engine knows nothing of Vesk: a killed shell can't end it,
 * but the pipe to this one closes.
 */
const keeper = `
const [place, ...options] = process.argv.slice(1);
const engine = require('node:child_process').spawn(place, options, { stdio: 'ignore', windowsHide: true });
for (const event of ['exit', 'error']) engine.once(event, () => process.exit());
process.stdin.resume().once('close', () => engine.kill());
`;

/** Starts the engine on a port of its own. It ends with the shell, however that ends. */
export function runEngine(place: string, gpu: boolean): EngineRun {
  const ending = new AbortController();
  const start = async () => {
    const port = await findPort();
    ending.signal.throwIfAborted();
    const options = ['--host', '127.0.0.1', '--port', String(port), ...(gpu ? ['--use_gpu'] : [])];
    const program = spawn(process.execPath, ['-e', keeper, '--', place, ...options], {
      ...asGroup,
      stdio: ['pipe', 'ignore', 'ignore'],
    });
    const end = () => endGroup(program, 'SIGTERM');
    process.once('exit', end);
    ending.signal.addEventListener('abort', end);
    const ended = once(program, 'exit').catch(() => undefined);
    void ended.then(() => {
      process.off('exit', end);
      ending.signal.removeEventListener('abort', end);
    });
    return { address: `http://127.0.0.1:${port}`, ended };
  };
  const started = start();
  const ended = started.then((program) => program.ended).catch(() => undefined);
  const getReady = async () => {
    const { address } = await started;
    let isOver = false;
    void ended.then(() => (isOver = true));
    const last = Date.now() + startingTime;
    while (!isOver && Date.now() < last) {
      const response = await fetch(`${address}/version`).catch(() => null);
      if (response?.ok) return { address, version: String(await response.json()) };
      await delay(300);
    }
    throw new Error(isOver ? '엔진이 바로 꺼졌어요.' : '엔진이 답하지 않아요.');
  };
  return { ready: getReady(), ended, end: () => ending.abort() };
}

/** A port of this computer on which nothing answers. */
async function findPort(): Promise<number> {
  const server = createServer();
  const port = await listen(server, 0, '127.0.0.1');
  await new Promise((resolve) => server.close(resolve));
  return port;
}
