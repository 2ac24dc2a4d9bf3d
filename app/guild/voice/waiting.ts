interface End {
  /** Ends the waiting at once. */
  readonly signal: AbortSignal;
  /** The most that it may take, in ms. */
  readonly patience: number;
  /** Why it failed when it took longer, as a sentence for the user. */
  readonly reason: string;
}

/**
 * Waits for something of the voice. Whoever speaks holds up all others, and neither browsers nor programs always tell
 * when they are done: so nothing here is waited for without an end.
 */
export async function waitFor<Result>(work: Promise<Result>, end: End): Promise<Result> {
  const { signal, patience, reason } = end;
  let giveUp = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const over = new Promise<never>((_, reject) => {
    giveUp = () => reject(signal.reason);
    timer = setTimeout(() => reject(new Error(reason)), patience);
  });
  signal.addEventListener('abort', giveUp);
  if (signal.aborted) giveUp();
  try {
    return await Promise.race([over, work]);
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', giveUp);
  }
}
