/** A rectangle of cells. */
export interface GridBox {
  readonly col: number;
  readonly row: number;
  readonly cols: number;
  readonly rows: number;
}

export interface Direction {
  readonly col: number;
  readonly row: number;
}

/** What takes up cells; it gets its place here. */
export interface PlacedItem {
  col: number;
  row: number;
  cols: number;
  rows: number;
  isPlaced: boolean;
}

const overlap = (one: GridBox, other: GridBox) =>
  one.col < other.col + other.cols &&
  other.col < one.col + one.cols &&
  one.row < other.row + other.rows &&
  other.row < one.row + one.rows;

/** Larger items aren't kept cell by cell. */
const mostCells = 64;
const reach = 2 ** 25;
const cellKey = (col: number, row: number) => (col + reach) * 2 * reach + row + reach;

/** The cells around one seed. */
export class Space<Item extends PlacedItem> {
  readonly items: Item[] = [];
  private readonly byCell = new Map<number, Item>();
  private readonly large: Item[] = [];
  /** How far earlier searches got, by what they looked for. */
  private readonly shifts = new Map<string, number>();

  place(item: Item, col: number, row: number): void {
    item.col = col;
    item.row = row;
    item.isPlaced = true;
    this.items.push(item);
    if (item.cols * item.rows > mostCells) this.large.push(item);
    else for (const cell of cellsOf(item)) this.byCell.set(cell, item);
  }

  /** By how many cells an item must move from a place until it lies on no other. */
  freeShift({ cols, rows }: Item, col: number, row: number, move: Direction): number {
    const key = [col, row, cols, rows, move.col, move.row].join(' ');
    let shift = this.shifts.get(key) ?? 0;
    for (;;) {
      const box = { col: col + move.col * shift, row: row + move.row * shift, cols, rows };
      const found = this.itemAt(box);
      if (!found) break;
      if (move.col > 0) shift = found.col + found.cols - col;
      else if (move.col < 0) shift = col + cols - found.col;
      else if (move.row > 0) shift = found.row + found.rows - row;
      else shift = row + rows - found.row;
    }
    this.shifts.set(key, shift);
    return shift;
  }

  private itemAt(box: GridBox): Item | undefined {
    if (box.cols * box.rows > mostCells) return this.items.find((item) => overlap(item, box));
    for (const cell of cellsOf(box)) {
      const item = this.byCell.get(cell);
      if (item) return item;
    }
    return this.large.find((item) => overlap(item, box));
  }
}

function* cellsOf({ col, row, cols, rows }: GridBox): Generator<number> {
  for (let x = col; x < col + cols; x++) for (let y = row; y < row + rows; y++) yield cellKey(x, y);
}
