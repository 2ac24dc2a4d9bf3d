/**
 * Makes a queue in which jobs of the same key run one after another, in the order in which they
 * were given. A failed job reaches only its own caller; the next one runs all the same.
 */
export function makeQueue(): <Result>(key: string, job: () => Promise<Result>) => Promise<Result> {
  const last = new Map<string, Promise<unknown>>();
  return (key, job) => {
    const result = (last.get(key) ?? Promise.resolve()).then(job);
    const settled = result
      .catch(() => undefined)
      .finally(() => {
        if (last.get(key) === settled) last.delete(key);
      });
    last.set(key, settled);
    return result;
  };
}
