import type { RenderingTask } from '../instruments/render-note';
import type { Samples } from '../instruments/signal-kit';

/** Takes the samples of one task; false leaves out all tasks of the order that have not begun. */
type Take = (samples: Samples, place: number) => boolean;

interface Order {
  readonly tasks: readonly RenderingTask[];
  begun: number;
  done: number;
  readonly take: Take;
  readonly end: () => void;
}

/** Workers that render sounds beside the page. */
export interface RenderingCrew {
  /**
   * Renders in the order given. A newer order of the same kind replaces what has not begun of the older one.
   * Resolves when nothing of the order is left to do, be it made, replaced or impossible.
   */
  readonly order: (
    kind: 'notes' | 'grains',
    tasks: readonly RenderingTask[],
    take: Take,
  ) => Promise<void>;
  readonly close: () => void;
}

/** The page and the audio thread need processors, too. */
const workerCount = 3;

/** The workers begin with the first order. */
export function startCrew(): RenderingCrew {
  const orders = new Map<'notes' | 'grains', Order>();
  let workers: readonly Worker[] | null = null;
  const idle = new Set<Worker>();
  const works = new Map<Worker, { readonly order: Order; readonly place: number }>();
  let isClosed = false;

  function drop(order: Order | undefined): void {
    if (!order) return;
    order.begun = order.tasks.length;
    order.end();
  }

  function close(): void {
    isClosed = true;
    for (const worker of workers ?? []) worker.terminate();
    for (const order of orders.values()) drop(order);
    orders.clear();
  }

  function handOut(): void {
    for (const worker of idle) {
      // Grains are made quickly, but there are many: one worker begins with them, the others with notes.
      const kinds = worker === workers?.[0] ? grainsFirst : notesFirst;
      const order = kinds
        .map((kind) => orders.get(kind))
        .find((one) => one && one.begun < one.tasks.length);
      const task = order?.tasks[order.begun];
      if (!order || !task) return;
      idle.delete(worker);
      works.set(worker, { order, place: order.begun });
      order.begun += 1;
      worker.postMessage(task);
    }
  }

  function begin(): Worker {
    const worker = new Worker(new URL('../instruments/rendering-worker.ts', import.meta.url), {
      type: 'module',
    });
    worker.onmessage = ({ data }: MessageEvent<Samples>) => {
      const work = works.get(worker);
      idle.add(worker);
      if (!work) return;
      const { order, place } = work;
      order.done += 1;
      if (!order.take(data, place) || order.done === order.tasks.length) drop(order);
      handOut();
    };
    // Notes are rendered on the spot then.
    worker.onerror = close;
    idle.add(worker);
    return worker;
  }

  return {
    order(kind, tasks, take) {
      drop(orders.get(kind));
      if (isClosed || tasks.length === 0) return Promise.resolve();
      return new Promise((end) => {
        orders.set(kind, { tasks, begun: 0, done: 0, take, end });
        workers ??= Array.from({ length: workerCount }, begin);
        handOut();
      });
    },
    close,
  };
}

const notesFirst = ['notes', 'grains'] as const;
const grainsFirst = ['grains', 'notes'] as const;
