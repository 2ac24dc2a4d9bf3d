import { mostCommitContent, mostCommitItems } from '~/base/sync-protocol';

export const base64Length = (bytes: number): number => 4 * Math.ceil(bytes / 3);

/** The items in order, as many in each batch as one request may carry. What is longer by itself goes alone. */
export function inBatches<Item>(
  items: readonly Item[],
  lengthOf: (item: Item) => number,
  mostLength = mostCommitContent,
): readonly (readonly Item[])[] {
  const batches: Item[][] = [];
  let room = 0;
  for (const item of items) {
    const batch = batches.at(-1);
    room -= lengthOf(item);
    if (batch && batch.length < mostCommitItems && room >= 0) batch.push(item);
    else {
      batches.push([item]);
      room = mostLength - lengthOf(item);
    }
  }
  return batches;
}
