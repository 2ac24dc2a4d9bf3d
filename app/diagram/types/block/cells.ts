import { emptyLabel, isText, type LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import {
  compileNodeStyles,
  emptyStyle,
  type CompiledStyle,
} from '../../kit/drawing/style-compiler';
import { classDeclarations, StyleCopies } from '../../kit/keeping/style-classes';
import { shapeInset, shapeSize } from '../../kit/shapes/shape-catalogue';
import type { Box } from '../../layout/records';
import { alongSide, type Side } from '../../layout/sides';
import {
  arrowAxis,
  blockArrowSize,
  readDirections,
  wingDepth,
  type ArrowDirections,
} from './block-arrow';
import type { Block, BlockModel } from './model';

/** A block in its place. The grid writes the cell's place and size into `x`, `y`, `w` and `h`. */
export interface GridCell extends Box {
  readonly block: Block;
  readonly kind: 'shape' | 'arrow' | 'container' | 'space';
  /** Where the container around it stands in the list of cells; -1 for the whole diagram. */
  readonly parent: number;
  readonly children: GridCell[];
  /** Of a shape, its key in the catalogue. */
  readonly shape: string;
  readonly directions: ArrowDirections;
  readonly label: LabelLayout;
  readonly style: CompiledStyle;
  /** The room for a container's title. */
  readonly head: number;
  /** The size around its label. */
  readonly ownWidth: number;
  readonly ownHeight: number;
  /** The size that it needs with all that it holds. */
  naturalWidth: number;
  naturalHeight: number;
  /** Its place in the container's grid. */
  col: number;
  row: number;
  span: number;
  /** Of a container: the columns in use, the heights of its rows, and further room behind rows and columns. */
  cols: number;
  /** The columns that take no width of their own. */
  emptyCols: readonly number[];
  heights: number[];
  readonly rowGaps: Map<number, number>;
  readonly colGaps: Map<number, number>;
  /** What is drawn, which may be smaller than the cell. */
  drawn: Box;
  /** How far the label lies from the middle. */
  dx: number;
  dy: number;
}

interface CellSettings {
  readonly labels: LabelMaker;
  readonly fontSize: number;
  /** Between two cells, and between a container's border and its cells. */
  readonly gap: number;
  readonly labelWidth: number;
  readonly titleWidth: number;
}

const shapeKeys: ReadonlyMap<string, string> = new Map([
  ['round', 'rounded'],
  ['circle', 'circle'],
  ['doublecircle', 'dbl-circ'],
  ['diamond', 'diam'],
  ['hexagon', 'hex'],
  ['stadium', 'stadium'],
  ['cylinder', 'cyl'],
  ['rect_left_inv_arrow', 'odd'],
  ['lean_right', 'lean-r'],
  ['lean_left', 'lean-l'],
  ['trapezoid', 'trap-b'],
  ['inv_trapezoid', 'trap-t'],
  ['subroutine', 'fr-rect'],
]);

const belowTitle = 4;
const titleMargin = 8;
const cylinderCaps = 40;

/** All blocks of a diagram, level by level; the first cell is the whole. */
export function makeCells(model: BlockModel, settings: CellSettings): readonly GridCell[] {
  const copies = new StyleCopies('block', 'Block diagram');
  const cells = [newCell(model, model.root, -1, settings, copies)];
  for (let index = 0; index < cells.length; index++) {
    const cell = cells[index];
    if (cell?.kind !== 'container') continue;
    for (const block of cell.block.children) {
      const child = newCell(model, block, index, settings, copies);
      cell.children.push(child);
      cells.push(child);
    }
  }
  return cells;
}

function newCell(
  model: BlockModel,
  block: Block,
  parent: number,
  settings: CellSettings,
  copies: StyleCopies,
): GridCell {
  const style = block.type === 'space' ? emptyStyle : styleOf(model, block, settings, copies);
  const look = lookOf(block, style, settings);
  return {
    block,
    parent,
    children: [],
    shape: '',
    directions: readDirections(block.directions),
    style,
    head: 0,
    dx: 0,
    dy: 0,
    ...look,
    naturalWidth: look.ownWidth,
    naturalHeight: look.ownHeight,
    x: 0,
    y: 0,
    w: 0,
    h: 0,
    col: 0,
    row: 0,
    span: 1,
    cols: 0,
    emptyCols: [],
    heights: [],
    rowGaps: new Map(),
    colGaps: new Map(),
    drawn: { x: 0, y: 0, w: 0, h: 0 },
  };
}

function styleOf(
  { classes }: BlockModel,
  block: Block,
  { fontSize }: CellSettings,
  copies: StyleCopies,
): CompiledStyle {
  const names = block.classes.length > 0 ? block.classes : ['default'];
  const declarations = classDeclarations(classes, names, copies);
  copies.copy(declarations, block.styles);
  return compileNodeStyles(declarations, fontSize);
}

type Look = Pick<GridCell, 'kind' | 'label' | 'ownWidth' | 'ownHeight'> & Partial<GridCell>;

function lookOf(block: Block, style: CompiledStyle, settings: CellSettings): Look {
  const { labels, gap, labelWidth, titleWidth } = settings;
  const { type } = block;
  if (type === 'space') return { kind: 'space', label: emptyLabel, ownWidth: 0, ownHeight: 0 };
  const isContainer = type === 'composite';
  const size = style.fontSize ?? settings.fontSize;
  const maxWidth = isContainer ? titleWidth : labelWidth;
  const label = labels(block.label, false, size, maxWidth, style.bits);
  if (isContainer) {
    const head = label.height && label.height + belowTitle;
    const ownWidth = label.width + 2 * Math.max(gap, titleMargin);
    return { kind: 'container', label, head, ownWidth, ownHeight: head + 2 * gap };
  }
  if (type === 'block_arrow') {
    const [labelW, labelH] = isBlank(label) ? [0, 0] : [label.width, label.height];
    const { w, h, dx, dy } = blockArrowSize(readDirections(block.directions), labelW, labelH);
    return { kind: 'arrow', label, ownWidth: w, ownHeight: h, dx, dy };
  }
  const shape = shapeKeys.get(type) ?? 'rect';
  const { w, h, dy } = shapeSize(shape, label.width, label.height);
  const ownHeight = shape === 'cyl' ? Math.max(h, label.height + cylinderCaps) : h;
  return { kind: 'shape', shape, label, ownWidth: w, ownHeight, dy };
}

const isBlank = ({ lines }: LabelLayout) =>
  lines.every((line) => line.every((run) => isText(run) && !run.text.trim()));

const fixedShapes = new Set(['circle', 'dbl-circ', 'diam']);
const flatShapes = new Set(['stadium', 'hex', 'odd', 'lean-r', 'lean-l', 'trap-b', 'trap-t']);

/** Gives what is drawn its size in the cell: some shapes don't stretch, or only across. */
export function drawInCell(cell: GridCell): void {
  const { kind, shape, span, ownWidth, ownHeight, x, y, w, h } = cell;
  const isFixed = fixedShapes.has(shape) || (kind === 'arrow' && span === 1);
  const isFlat = isFixed || kind === 'arrow' || flatShapes.has(shape);
  cell.drawn = { x, y, w: isFixed ? ownWidth : w, h: isFlat ? ownHeight : h };
  if (shape === 'cyl') cell.dy = Math.min(12, Math.max(6, w / 14)) / 2;
}

/** How far the outline lies inside the drawn box, at `offset` from the middle of a side. */
export function outlineInset(cell: GridCell, side: Side, offset: number): number {
  const { kind, shape, drawn, directions } = cell;
  if (kind === 'shape') return shapeInset(shape, drawn.w, drawn.h, side, offset);
  return kind === 'arrow' && arrowAxis(directions) === alongSide(side) ? wingDepth : 0;
}
