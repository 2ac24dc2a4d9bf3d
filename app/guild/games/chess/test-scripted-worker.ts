import { vi } from 'vitest';

/** What the engine is to do when it is told to search: say lines, or nothing. */
type Search = (say: (...lines: readonly string[]) => void, fen: string) => void;

export const bestmove =
  (move: string, ...before: readonly string[]): Search =>
  (say) =>
    say(...before, `bestmove ${move}`);

/** Tests have this instead of the engine. Searches that aren't in the script go by `otherwise`. */
export function scriptEngine(otherwise: Search = bestmove('(none)')) {
  const engine = {
    /** What each worker was told. */
    workers: [] as string[][],
    script: [] as Search[],
    starts: true,
  };
  class ScriptedWorker extends EventTarget {
    readonly #told: string[] = [];
    #fen = '';
    #isOver = false;

    constructor() {
      super();
      engine.workers.push(this.#told);
      if (!engine.starts) queueMicrotask(() => this.dispatchEvent(new Event('error')));
    }

    postMessage(line: string): void {
      this.#told.push(line);
      const say = (...lines: readonly string[]) => {
        for (const data of lines) {
          if (!this.#isOver) this.dispatchEvent(new MessageEvent('message', { data }));
        }
      };
      if (line.startsWith('position fen ')) this.#fen = line.slice('position fen '.length);
      if (!engine.starts) return;
      if (line === 'uci') queueMicrotask(() => say('id name script', 'uciok'));
      if (line === 'isready') queueMicrotask(() => say('readyok'));
      if (line.startsWith('go ')) (engine.script.shift() ?? otherwise)(say, this.#fen);
    }

    terminate(): void {
      this.#isOver = true;
    }
  }
  vi.stubGlobal('Worker', ScriptedWorker);
  return engine;
}
