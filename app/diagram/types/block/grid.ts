import { DravikError } from '../../engine/dravik-error';
import type { Side } from '../../layout/sides';
import { drawInCell, type GridCell } from './cells';

const mostColumns = 1000;

/** The column and row of the cell at the `n`th place of a grid. */
function cellPosition(columns: number, n: number): { readonly px: number; readonly py: number } {
  if (columns === 0) {
    throw new DravikError('Columns must be an integer !== 0.', 'semantic', { type: 'block' });
  }
  return columns < 0 ? { px: n, py: 0 } : { px: n % columns, py: Math.floor(n / columns) };
}

export interface GridSettings {
  /** Between two cells, and between a container's border and its cells. */
  readonly gap: number;
  /** Columns of nothing but spaces take no more room than the edges in them need. */
  readonly narrow: boolean;
}

/** Gives all cells their places and sizes. The first one is the whole diagram; containers come before what they hold. */
export function gridLayout(cells: readonly GridCell[], { gap, narrow }: GridSettings): void {
  const containers = cells.filter(({ children }) => children.length > 0);
  const marginOf = (cell: GridCell) => (cell.parent < 0 ? 0 : gap);
  for (const cell of containers.toReversed()) measureGrid(cell, gap, marginOf(cell), narrow);
  const [root] = cells;
  if (root) {
    root.w = root.naturalWidth;
    root.h = root.naturalHeight;
    root.x = root.w / 2;
    root.y = root.h / 2;
  }
  for (const cell of containers) placeGrid(cell, gap, marginOf(cell));
  for (const cell of cells) drawInCell(cell);
}

const sum = (values: Iterable<number>) => {
  let total = 0;
  for (const value of values) total += value;
  return total;
};

/** The further room behind those columns or rows. */
const gapsBetween = (gaps: ReadonlyMap<number, number>, from: number, to: number) => {
  let total = 0;
  for (const [at, room] of gaps) if (at >= from && at < to) total += room;
  return total;
};

/**
 * All columns are as wide as the widest cell needs. Rows are as high as their highest container; those with anything else
 * are at least as high as the highest plain block.
 */
function measureGrid(container: GridCell, gap: number, margin: number, narrow: boolean): void {
  const { children, rowGaps, colGaps, head, ownWidth } = container;
  placeInGrid(container);
  container.emptyCols = narrow ? emptyColumns(container) : [];
  const rows: { height: number; isCommon: boolean }[] = [];
  let columnWidth = 0;
  let highestBlock = 0;
  let lowestContainer = Infinity;
  for (const child of children) {
    const { kind, row, col, span, naturalWidth, naturalHeight } = child;
    const place = (rows[row] ??= { height: 0, isCommon: false });
    place.isCommon ||= child.children.length === 0;
    if (kind === 'space') continue;
    place.height = Math.max(place.height, naturalHeight);
    if (child.children.length === 0) highestBlock = Math.max(highestBlock, naturalHeight);
    else lowestContainer = Math.min(lowestContainer, naturalHeight);
    const columns = filledColumns(container, col, col + span);
    columnWidth = Math.max(columnWidth, (naturalWidth - gap * (span - 1)) / columns);
  }
  const commonHeight = highestBlock || (lowestContainer === Infinity ? 0 : lowestContainer);
  container.heights = rows.map(({ height, isCommon }) =>
    isCommon ? Math.max(height, commonHeight) : height,
  );
  container.naturalHeight =
    sum(container.heights) + gap * (rows.length - 1) + sum(rowGaps.values()) + 2 * margin + head;
  const { cols } = container;
  const columnsWidth = filledColumns(container, 0, cols) * columnWidth + gap * (cols - 1);
  container.naturalWidth = Math.max(ownWidth, columnsWidth + sum(colGaps.values()) + 2 * margin);
}

/** Puts the cells of a container into its columns, row by row. */
function placeInGrid(container: GridCell): void {
  const { columns } = container.block;
  let next = 0;
  container.cols = 0;
  for (const child of container.children) {
    const { px, py } = cellPosition(columns, next);
    const wanted = Math.min(Math.max(1, child.block.widthInColumns ?? 1), mostColumns);
    child.span = columns > 0 ? Math.min(wanted, columns - px) : wanted;
    child.col = px;
    child.row = py;
    next += child.span;
    container.cols = Math.max(container.cols, px + child.span);
  }
}

/** The columns with nothing but spaces and blocks that also stand in other columns. */
function emptyColumns({ children, cols }: GridCell): readonly number[] {
  if (cols > mostColumns) return [];
  const filled = new Set<number>();
  const blocks = children.filter(({ kind }) => kind !== 'space');
  for (const { col, span } of blocks) if (span === 1) filled.add(col);
  for (const { col, span } of blocks) {
    const own = Array.from({ length: span }, (_, index) => col + index);
    if (!own.some((column) => filled.has(column))) for (const column of own) filled.add(column);
  }
  return Array.from({ length: cols }, (_, column) => column).filter(
    (column) => !filled.has(column),
  );
}

/** How many columns between two have a width. */
const filledColumns = ({ emptyCols }: GridCell, from: number, to: number) =>
  to - from - emptyCols.filter((column) => column >= from && column < to).length;

/** Spreads the cells of a container over the room that it got. */
function placeGrid(container: GridCell, gap: number, margin: number): void {
  const { x, y, w, h, cols, heights, head, rowGaps, colGaps, children } = container;
  const columns = filledColumns(container, 0, cols) || 1;
  const width = (w - 2 * margin - gap * (cols - 1) - sum(colGaps.values())) / columns;
  const room = h - 2 * margin - head - gap * (heights.length - 1) - sum(rowGaps.values());
  const natural = sum(heights);
  const rowHeights = heights.map((height) =>
    natural > 0 ? (height * room) / natural : room / heights.length,
  );
  let row = 0;
  let top = y - h / 2 + margin + head + (rowGaps.get(-1) ?? 0);
  for (const child of children) {
    for (; row < child.row; row++) top += (rowHeights[row] ?? 0) + gap + (rowGaps.get(row) ?? 0);
    const { col, span } = child;
    const widthOf = (from: number, to: number) => filledColumns(container, from, to) * width;
    const left = x - w / 2 + margin + widthOf(0, col) + col * gap + gapsBetween(colGaps, -1, col);
    const inside = gap * (span - 1) + gapsBetween(colGaps, col, col + span - 1);
    child.w = widthOf(col, col + span) + inside;
    child.h = rowHeights[row] ?? 0;
    child.x = left + child.w / 2;
    child.y = top + child.h / 2;
  }
}

/** Two neighbours in one grid that hold two cells, or are them. */
export interface Siblings {
  readonly container: GridCell;
  readonly first: GridCell;
  readonly last: GridCell;
}

/** The siblings by which two cells are parted; none when one of the cells holds the other. */
export function siblingsAround(
  cells: readonly GridCell[],
  one: GridCell,
  other: GridCell,
): Siblings | undefined {
  const within = new Map<GridCell, GridCell>();
  for (const [container, cell] of wayUp(cells, one)) within.set(container, cell);
  for (const [container, last] of wayUp(cells, other)) {
    const first = within.get(container);
    if (first) return first === last ? undefined : { container, first, last };
  }
  return undefined;
}

/** All containers around a cell, from the inside out, each with the child that holds the cell. */
function* wayUp(
  cells: readonly GridCell[],
  cell: GridCell,
): Generator<readonly [container: GridCell, child: GridCell]> {
  for (let child = cell; ;) {
    const container = cells[child.parent];
    if (!container) return;
    yield [container, child];
    child = container;
  }
}

/** The further room behind a row or column; -1 is before the first one. */
export interface GridGap {
  readonly gaps: Map<number, number>;
  readonly at: number;
}

/** The gap between the rows of two siblings, or between their columns; none where they share one. */
export function gapBetween(
  { container, first, last }: Siblings,
  isVertical: boolean,
): GridGap | undefined {
  if (isVertical) {
    const at = Math.max(first.row, last.row) - 1;
    return first.row === last.row ? undefined : { gaps: container.rowGaps, at };
  }
  const [left, right] = first.col <= last.col ? [first, last] : [last, first];
  if (left.col + left.span > right.col) return undefined;
  return { gaps: container.colGaps, at: right.col - 1 };
}

/** The gap on one side of a cell. */
export function gapBeside(container: GridCell, cell: GridCell, side: Side): GridGap {
  const { rowGaps, colGaps } = container;
  if (side === 'top') return { gaps: rowGaps, at: cell.row - 1 };
  if (side === 'bottom') return { gaps: rowGaps, at: cell.row };
  if (side === 'left') return { gaps: colGaps, at: cell.col - 1 };
  return { gaps: colGaps, at: cell.col + cell.span - 1 };
}

/** The gap in which that height lies, or that x when not `isVertical`. */
export function gapAt(container: GridCell, place: number, isVertical: boolean): GridGap {
  let at = -1;
  for (const { x, y, w, h, row, col, span } of container.children) {
    const end = isVertical ? y + h / 2 : x + w / 2;
    if (end < place) at = Math.max(at, isVertical ? row : col + span - 1);
  }
  return { gaps: isVertical ? container.rowGaps : container.colGaps, at };
}
