/**
 * Works through the items in their order, at most `limit` at a time. The first failure fails the
 * call at once while the other workers go on: collect failures inside `work` where that matters.
 */
export async function runPool<Item>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<void>,
): Promise<void> {
  const waiting = items.values();
  const worker = async () => {
    for (const item of waiting) await work(item);
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, worker));
}
