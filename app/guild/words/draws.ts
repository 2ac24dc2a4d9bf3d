/** Draws one of the items with a number from 0 up to 1; null when there is none. */
export const drawOne = <Item>(items: readonly Item[], random: number): Item | null =>
  items[Math.min(items.length - 1, Math.floor(random * items.length))] ?? null;

/** Draws one of the items by its weight; null when none has any. */
export function drawWeighted<Item>(
  items: readonly Item[],
  weightOf: (item: Item) => number,
  random: number,
): Item | null {
  const weighty = items.filter((item) => weightOf(item) > 0);
  let rest = random * weighty.reduce((sum, item) => sum + weightOf(item), 0);
  const drawn = weighty.find((item) => {
    rest -= weightOf(item);
    return rest < 0;
  });
  return drawn ?? weighty.at(-1) ?? null;
}
