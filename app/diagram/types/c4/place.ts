import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import type { LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { shapeSize } from '../../kit/shapes/shape-catalogue';
import { loopLabel, narrowLabel } from './label-piece';
import type { C4Boundary, C4Model, C4Shape } from './model';
import type { Form, FormedBox } from './outlines';
import { packRows, type RowGaps } from './pack-rows';
import { layoutRelLabel } from './rel-labels';
import { loopRoom } from './rel-routes';

const widestShape = 216;
const narrowestShape = 96;
const shapeGap = 120;
const shapeRowGap = 88;
const boundaryGap = 48;
const boundaryPadding = 28;
const narrowPadding = 12;
/** Between the border of a boundary and its title. */
export const titleInset = 16;
export const titleTop = 10;
const titleGap = 26;
/** On each side of a label between neighbours, so that heads are seen. */
const headRoom = 12;
/** Above the description of a shape. */
export const descriptionGap = 4;

interface C4Sizes {
  readonly labels: LabelMaker;
  readonly measurer: TextMeasurer;
  readonly fontSize: number;
  readonly smallSize: number;
  /** The width to fill in a narrow build, and the gap between shapes there. */
  readonly available: number | undefined;
  readonly gap: number;
}

export interface ShapeBox extends FormedBox {
  readonly shape: C4Shape;
  /** What it is, its name, its technology, its description. */
  readonly labels: readonly [LabelLayout, LabelLayout, LabelLayout, LabelLayout];
  readonly textHeight: number;
  /** How far the middle of its texts lies below its own. */
  readonly dy: number;
}

export interface BoundaryBox extends FormedBox {
  readonly boundary: C4Boundary;
  readonly depth: number;
  readonly boundaries: BoundaryBox[];
  readonly shapes: ShapeBox[];
  /** Its name, what it is, its description; none for the one around everything. */
  readonly labels: readonly LabelLayout[];
  /** The room above what lies in it. */
  readonly head: number;
  readonly headWidth: number;
  /** How far its texts stand from the left border, and whether a line runs through them there. */
  title: { readonly x: number; readonly isCrossed: boolean };
}

/** All boxes in their places; boundaries stand before those in them, and the first is the root. */
export interface C4Places {
  readonly boundaries: readonly BoundaryBox[];
  readonly shapes: readonly ShapeBox[];
}

export function placeC4(model: C4Model, sizes: C4Sizes): C4Places {
  const { available } = sizes;
  const padding = available === undefined ? boundaryPadding : narrowPadding;
  const boundaries = measureBoundaries(model, sizes, padding);
  const boxOf = new Map(boundaries.map((box) => [box.boundary, box]));
  const shapes: ShapeBox[] = [];
  for (const shape of model.shapes.values()) {
    const parent = boxOf.get(shape.parent);
    if (!parent) continue;
    const widest =
      available === undefined
        ? widestShape
        : Math.max(100, Math.min(widestShape, available - 2 * parent.depth * narrowPadding - 32));
    const box = measureShape(shape, sizes, widest);
    parent.shapes.push(box);
    shapes.push(box);
  }

  const room = roomForRels(model, sizes);
  for (const box of boundaries.toReversed()) {
    const border = box.depth > 0 ? padding : 0;
    const width = available === undefined ? Infinity : available - 2 * box.depth * padding;
    const shapeRows = packRows(box.shapes, model.shapesInRow, width, {
      gapX: available === undefined ? shapeGap : sizes.gap,
      gapY: shapeRowGap,
      ...room,
    });
    const boundaryRows = packRows(box.boundaries, model.boundariesInRow, width, {
      gapX: boundaryGap,
      gapY: boundaryGap,
    });
    const between = shapeRows.height > 0 && boundaryRows.height > 0 ? boundaryGap : 0;
    for (const inner of box.boundaries) inner.y += shapeRows.height + between;
    const title = box.headWidth > 0 ? box.headWidth + 2 * titleInset : 0;
    box.w = Math.max(Math.max(shapeRows.width, boundaryRows.width) + 2 * border, title);
    box.h = box.head + shapeRows.height + between + boundaryRows.height + border;
  }
  for (const box of boundaries) {
    if (box.depth === 0) [box.x, box.y] = [box.w / 2, box.h / 2];
    const left = box.x - box.w / 2 + (box.depth > 0 ? padding : 0);
    const top = box.y - box.h / 2 + box.head;
    for (const inner of [...box.shapes, ...box.boundaries]) {
      inner.x += left;
      inner.y += top;
    }
  }
  return { boundaries, shapes };
}

/** All boundaries that the root leads to, each before those in it. */
function measureBoundaries(
  model: C4Model,
  sizes: C4Sizes,
  padding: number,
): readonly BoundaryBox[] {
  const { labels, fontSize, smallSize, available } = sizes;
  const wrapWidth = available === undefined ? unwrappedWidth : Math.max(80, available - 144);
  const inner = new Map<C4Boundary, C4Boundary[]>();
  for (const boundary of model.boundaries.values()) {
    if (!boundary.parent) continue;
    const siblings = inner.get(boundary.parent) ?? [];
    inner.set(boundary.parent, [...siblings, boundary]);
  }
  const measure = (boundary: C4Boundary, depth: number): BoundaryBox => {
    const { label = '', type, descr = '' } = boundary;
    const texts =
      depth === 0
        ? []
        : [
            labels(label, false, fontSize, wrapWidth, StyleBits.bold),
            labels(type ? `[${type}]` : '', false, smallSize, wrapWidth),
            labels(descr, false, smallSize, wrapWidth),
          ];
    const height = texts.reduce((sum, text) => sum + text.height, 0);
    return {
      ...emptyBox('rect'),
      boundary,
      depth,
      boundaries: [],
      shapes: [],
      labels: texts,
      head: height > 0 ? height + titleTop + titleGap : depth > 0 ? padding : 0,
      headWidth: Math.max(0, ...texts.map(({ width }) => width)),
      title: { x: titleInset, isCrossed: false },
    };
  };
  const boxes = [measure(model.root, 0)];
  for (const box of boxes) {
    for (const boundary of inner.get(box.boundary) ?? []) {
      const innerBox = measure(boundary, box.depth + 1);
      box.boundaries.push(innerBox);
      boxes.push(innerBox);
    }
  }
  return boxes;
}

const emptyBox = (form: Form) => ({ form, x: 0, y: 0, w: 0, h: 0 });

const formNames: ReadonlyMap<string, Form> = new Map([
  ['person', 'person'],
  ['box', 'rect'],
  ['rounded', 'rect'],
  ['component', 'rect'],
  ['cylinder', 'cyl'],
  ['database', 'cyl'],
  ['db', 'cyl'],
  ['queue', 'h-cyl'],
  ['pipe', 'h-cyl'],
]);

/** What the author says of its shape, in one way or another, or else what suits its kind. */
function formOf({ shape = '', sprite = '', tags = '', kind }: C4Shape): Form {
  const said = [shape, sprite, ...tags.split(',')]
    .map((name) => formNames.get(name.trim().toLowerCase()))
    .find((form) => form !== undefined);
  return said ?? formNames.get(/[a-z]+$/.exec(kind)?.[0] ?? '') ?? 'rect';
}

const words = (text: string) =>
  text.replace(/(?:^|_)(\w)/g, (_, letter: string) => ` ${letter.toUpperCase()}`).trim();

function measureShape(shape: C4Shape, sizes: C4Sizes, widest: number): ShapeBox {
  const { labels, measurer, fontSize, smallSize, available } = sizes;
  const { kind, label = '', techn, descr = '' } = shape;
  const form = formOf(shape);
  const sizeAround = (width: number, height: number) => shapeSize(form, width, height);
  const lay = (text: string, size: number, style?: StyleBits) => {
    const room = widest - sizeAround(0, 4 * fontSize).w;
    return rewrapByChars(labels(text, false, size, room, style), measurer, room);
  };
  const texts = [
    lay(
      `[${words(kind.replace(/_(?:db|queue)$/, ''))}]`,
      available === undefined ? smallSize - 1 : smallSize,
    ),
    lay(label, fontSize, StyleBits.bold),
    lay(techn ? `[${techn}]` : '', smallSize),
    lay(descr, smallSize),
  ] as const;
  const textHeight = texts.reduce((sum, text) => sum + text.height, descriptionGap);
  const { w, h, dy } = sizeAround(Math.max(...texts.map(({ width }) => width)), textHeight);
  const width = Math.min(widest, Math.max(narrowestShape, w));
  return { ...emptyBox(form), w: width, h, dy, shape, labels: texts, textHeight };
}

/** What relations need beside a shape that has one to itself, and between neighbours. */
function roomForRels(
  model: C4Model,
  { labels, smallSize }: C4Sizes,
): Pick<RowGaps<ShapeBox>, 'beside' | 'between'> {
  const widths = new Map<string, number>();
  for (const rel of model.rels) {
    const { h, w } = layoutRelLabel(
      rel,
      '',
      labels,
      smallSize,
      rel.from === rel.to ? loopLabel : narrowLabel,
    );
    widths.set(`${rel.from}\0${rel.to}`, h > 0 ? w : 0);
  }
  const widthOf = (from: ShapeBox, to: ShapeBox) =>
    widths.get(`${from.shape.alias}\0${to.shape.alias}`);
  return {
    beside(box) {
      const width = widthOf(box, box);
      return width === undefined ? 0 : loopRoom + width;
    },
    between: (one, other) =>
      Math.max(widthOf(one, other) ?? 0, widthOf(other, one) ?? 0) + 2 * headRoom,
  };
}
