import type { Box } from '../../layout/records';

export interface RowGaps<Item> {
  /** Between the items of a row, and between rows. */
  readonly gapX: number;
  readonly gapY: number;
  /** What an item needs at its right side, and what two neighbours need between them at least. */
  readonly beside?: (item: Item) => number;
  readonly between?: (item: Item, next: Item) => number;
}

interface RowsSize {
  readonly width: number;
  readonly height: number;
}

/**
 * Places boxes in rows, from the left and from the top of each row on, around an origin at the left top. Fewer than
 * `wanted` stand in a row when it would be wider than `room`.
 */
export function packRows<Item extends Box>(
  items: readonly Item[],
  wanted: number,
  room: number,
  gaps: RowGaps<Item>,
): RowsSize {
  for (let inRow = Math.min(wanted, items.length); inRow > 1; inRow--) {
    const size = packIn(items, inRow, gaps);
    if (size.width <= room) return size;
  }
  return packIn(items, 1, gaps);
}

function packIn<Item extends Box>(
  items: readonly Item[],
  inRow: number,
  { gapX, gapY, beside = () => 0, between = () => 0 }: RowGaps<Item>,
): RowsSize {
  let width = 0;
  let height = 0;
  let right = 0;
  let top = 0;
  for (const [index, item] of items.entries()) {
    const previous = items[index - 1];
    if (!previous || index % inRow === 0) {
      top = previous ? height + gapY : 0;
      right = 0;
    } else {
      right += Math.max(
        gapX,
        between(previous, item),
        beside(previous) && beside(previous) + gapX / 2,
      );
    }
    item.x = right + item.w / 2;
    item.y = top + item.h / 2;
    right += item.w;
    width = Math.max(width, right + beside(item));
    height = Math.max(height, top + item.h);
  }
  return { width, height };
}
