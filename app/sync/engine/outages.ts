import { fieldsOf } from '~/base/fields';

const lateName = 'LateStepError';

/**
 * Fails when the step takes longer than `ms`, and as soon as `life` ends. Its signal tells the step then that
 * nobody waits any more: it must not change anything. `extend` gives it more time.
 */
export async function withDeadline<Result>(
  label: string,
  ms: number,
  step: (signal: AbortSignal, extend: (more: number) => void) => Promise<Result>,
  life?: AbortSignal,
): Promise<Result> {
  life?.throwIfAborted();
  const control = new AbortController();
  const { signal } = control;
  const stop = () => control.abort(life?.reason);
  life?.addEventListener('abort', stop);

  const start = performance.now();
  let allowed = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const extend = (more: number) => {
    allowed += more;
    clearTimeout(timer);
    timer = setTimeout(
      () => {
        const text = `${Math.round(allowed / 1_000)}초 동안 대답이 없다 — ${label}`;
        control.abort(Object.assign(new Error(text), { name: lateName }));
      },
      start + allowed - performance.now(),
    );
  };
  extend(ms);
  const ended = new Promise<never>((_resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  try {
    return await Promise.race([step(signal, extend), ended]);
  } finally {
    clearTimeout(timer);
    life?.removeEventListener('abort', stop);
  }
}

/** Whether a failure would meet all other files, too: no site, no session, no room. */
export function isOutage(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { status } = fieldsOf(error);
  if (typeof status === 'number') return status === 0 || status === 401 || status >= 500;
  return (
    error.name === lateName ||
    error.name === 'QuotaExceededError' ||
    error.message.startsWith('디스크 공간이 모자랍니다')
  );
}
