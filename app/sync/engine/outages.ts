import { fieldsOf } from '~/base/fields';

const lateName = 'LateStepError';

/**
 * Fails when the step takes longer. It can't be ended, but its signal tells it that nobody waits any more: it
 * must not change anything then.
 */
export async function withDeadline<Result>(
  label: string,
  ms: number,
  step: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const control = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      const text = `${ms / 1_000}초 동안 대답이 없다 — ${label}`;
      const error = Object.assign(new Error(text), { name: lateName });
      control.abort(error);
      reject(error);
    }, ms);
  });
  try {
    return await Promise.race([step(control.signal), late]);
  } finally {
    clearTimeout(timer);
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
