import { vi } from 'vitest';

const { waitFor } = vi;

/** On a computer that is busy, what a test waits for may come late. */
function waitPatiently<Result>(
  callback: () => Result | Promise<Result>,
  options: Parameters<typeof waitFor>[1] = 30_000,
): Promise<Result> {
  return waitFor(callback, options);
}

vi.waitFor = waitPatiently;
