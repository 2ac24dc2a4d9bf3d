/** Milliseconds between two ticks. */
const beat = 25;

/**
 * Calls every 25 ms, from a worker, since browsers slow down the timers of hidden pages. Returns what ends it.
 */
export function startClock(onTick: () => void): () => void {
  const worker = new Worker(new URL('./beat-worker.ts', import.meta.url), { type: 'module' });
  let timer: ReturnType<typeof setInterval> | undefined;
  worker.onmessage = onTick;
  worker.onerror = () => {
    timer ??= setInterval(onTick, beat);
  };
  worker.postMessage(beat);
  return () => {
    worker.terminate();
    clearInterval(timer);
  };
}
