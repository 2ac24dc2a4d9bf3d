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

const leeway = 500;

/**
 * Where the rows of one list stand, time after time. Only rows that were drawn can have a height of their own: to look
 * up the others, too, would take longer than a picture of the screen among a hundred thousand.
 */
export class RowPlaces {
  /** All rows with a height of their own stand from here on … */
  #from = 0;
  /** … and before this one. */
  #to = 0;
  #count = 0;

  /** The upper edge of every row, and last the lower end of the list. */
  topsOf<Item>(
    items: readonly Item[],
    keyOf: (item: Item, index: number) => string,
    { usual, odd }: RowHeights,
  ): Float64Array {
    const { length } = items;
    // What came, went or changed its place since then has moved them, hardly further than that.
    const moved = Math.abs(length - this.#count) + leeway;
    const from = Math.min(Math.max(0, this.#from - moved), length);
    const to = Math.max(from, Math.min(this.#to + moved, length));
    [this.#from, this.#to, this.#count] = [length, 0, length];

    const tops = new Float64Array(length + 1);
    for (let index = 0; index < length; index++) {
      const item = index < from || index >= to ? undefined : items[index];
      const own = item === undefined ? undefined : odd.get(keyOf(item, index));
      if (own !== undefined) this.#note(index);
      tops[index + 1] = (tops[index] ?? 0) + (own ?? usual);
    }
    return tops;
  }

  /** The rows in and around the seen part and, wherever they are, the kept ones; from top to bottom. */
  toDraw(tops: Float64Array, part: ListPart, kept: readonly number[]): number[] {
    const count = tops.length - 1;
    if (count === 0) return [];
    const rows = new Set(kept.filter((index) => index >= 0 && index < count));
    const last = rowAt(tops, part.to + margin);
    for (let index = rowAt(tops, part.from - margin); index <= last; index++) rows.add(index);
    for (const index of rows) this.#note(index);
    return [...rows].toSorted((a, b) => a - b);
  }

  #note(index: number): void {
    this.#from = Math.min(this.#from, index);
    this.#to = Math.max(this.#to, index + 1);
  }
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
