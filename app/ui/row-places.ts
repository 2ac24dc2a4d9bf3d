/** A part of a list, in pixels from its upper end. */
export interface ListPart {
  readonly from: number;
  readonly to: number;
}

export interface RowHeights {
  readonly usual: number;
  /** Those of rows that are higher or lower, by key. */
  readonly odd: ReadonlyMap<string, number>;
}

/** Rows are drawn as far as this beyond the part that is seen. */
const margin = 600;

/** The upper edge of every row, and last the lower end of the list. */
export function rowTops<Item>(
  items: readonly Item[],
  heightOf: (item: Item, index: number) => number,
): Float64Array {
  const tops = new Float64Array(items.length + 1);
  let top = 0;
  // A loop over `entries` takes twice as long, which is felt with a hundred thousand rows.
  items.forEach((item, index) => {
    top += heightOf(item, index);
    tops[index + 1] = top;
  });
  return tops;
}

/** The rows in and around the seen part and, wherever they are, the kept ones; from top to bottom. */
export function rowsToDraw(tops: Float64Array, part: ListPart, kept: readonly number[]): number[] {
  const count = tops.length - 1;
  if (count === 0) return [];
  const rows = new Set(kept.filter((index) => index >= 0 && index < count));
  const last = rowAt(tops, part.to + margin);
  for (let index = rowAt(tops, part.from - margin); index <= last; index++) rows.add(index);
  return [...rows].toSorted((a, b) => a - b);
}

/** The row at a height of the list; beyond its ends the first or last one. */
function rowAt(tops: Float64Array, height: number): number {
  let low = 0;
  let high = tops.length - 1;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if ((tops[middle] ?? 0) <= height) low = middle;
    else high = middle;
  }
  return low;
}

/** What is known of the heights after some rows were measured; the same object when nothing is new. */
export function learnHeights(
  known: RowHeights,
  seen: readonly (readonly [key: string, height: number])[],
): RowHeights {
  // A list that is not shown has no heights.
  const measured = seen.filter(([, height]) => height > 0);
  const wrong = measured.filter(([key, height]) => height !== (known.odd.get(key) ?? known.usual));
  if (wrong.length === 0) return known;
  if (wrong.length < measured.length || measured.length === 1) {
    return { usual: known.usual, odd: new Map([...known.odd, ...wrong]) };
  }
  // Not one row is as high as it was: the type or the size of the targets has changed for all.
  const sorted = measured.map(([, height]) => height).toSorted((a, b) => a - b);
  const usual = sorted[sorted.length >> 1] ?? known.usual;
  return { usual, odd: new Map(wrong.filter(([, height]) => height !== usual)) };
}
