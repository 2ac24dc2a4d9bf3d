import {
  contrast,
  groundAt,
  isFilledAt,
  isWithin,
  over,
  readPaintedDrawing,
  type Bounds,
  type PaintedDrawing,
  type PaintedShape,
  type PaintedText,
  type Point,
} from './painted-parts';

export type ReaderFaultKind =
  /** Two texts lie on each other. */
  | 'texts'
  /** A text lies under a shape. */
  | 'covered'
  /** A text differs too little from its ground. */
  | 'faint'
  /** A line, or the border of a shape, runs through a text: it may be longer than its box. */
  | 'crossed'
  /** An edge runs through a box, or through the label of another edge. */
  | 'edge'
  /** Something reaches over the border of the drawing. */
  | 'beyond'
  /** A text ends in "…" that its author didn't write. */
  | 'cut'
  /** One side of the drawing is empty. */
  | 'empty'
  /** A text is too small on the screen. */
  | 'small';

export interface ReaderFault {
  readonly kind: ReaderFaultKind;
  /** What a developer looks for: texts, classes, ids. */
  readonly what: string;
  /** The parts that meet; the later one second. */
  readonly elements: readonly Element[];
}

const leastContrast = 3;
const leastTextSize = 9;
const widestEmptySide = 40;
/** A line or a border that differs less from what lies under it doesn't disturb a text. */
const visibleContrast = 1.15;
/** How far parts may reach into each other. */
const tolerance = 1;
const sampleDistance = 3;
/** Around its ends an edge may touch what it leads to. */
const edgeEnd = 12;

/** What somebody who reads the drawing would stumble over. It stands in a page, in its fonts and colours. */
export function findReaderFaults(svg: SVGSVGElement, source: string): readonly ReaderFault[] {
  const drawing = readPaintedDrawing(svg);
  return [
    ...textsOnTexts(drawing),
    ...drawing.texts.flatMap((text) => [...textFaults(text, drawing, source)]),
    ...drawing.shapes.flatMap((shape) => [...crossedTexts(shape, drawing)]),
    ...edgeFaults(drawing),
    ...partsBeyond(drawing),
    ...emptySides(drawing),
    ...smallTexts(drawing),
  ];
}

function* textsOnTexts({ texts }: PaintedDrawing): Generator<ReaderFault> {
  for (const [index, one] of texts.entries()) {
    for (const other of texts.slice(index + 1)) {
      if (overlap(one, other)) {
        const what = `${name(one)} and ${name(other)}`;
        yield { kind: 'texts', what, elements: [one.element, other.element] };
      }
    }
  }
}

function* textFaults(
  text: PaintedText,
  drawing: PaintedDrawing,
  source: string,
): Generator<ReaderFault> {
  const { element, order, ink } = text;
  const along = [0.1, 0.5, 0.9].map((share) => pointIn(text, share));
  const cover = drawing.shapes.find(
    (shape) =>
      shape.order > order && shape.fill[3] > 0.3 && along.some((at) => isFilledAt(shape, at)),
  );
  if (cover) {
    const what = `${name(text)} under ${name(cover)}`;
    yield { kind: 'covered', what, elements: [element, cover.element] };
  }
  const least = Math.min(
    ...along.map((at) => {
      const ground = groundAt(drawing, at, order);
      return contrast(over(ink, ground), ground);
    }),
  );
  if (least < leastContrast) {
    yield { kind: 'faint', what: `${name(text)} at ${least.toFixed(1)} : 1`, elements: [element] };
  }
  if (text.text.includes('…') && !source.includes('…')) {
    yield { kind: 'cut', what: name(text), elements: [element] };
  }
}

/** The smallest text stands for all that are too small: one cause makes them so. */
function* smallTexts({ texts, scale }: PaintedDrawing): Generator<ReaderFault> {
  const small = texts.filter(({ size }) => size * scale < leastTextSize);
  const [smallest] = small.toSorted((one, other) => one.size - other.size);
  if (smallest) {
    const what = `${name(smallest)} at ${(smallest.size * scale).toFixed(1)} px, ${small.length} texts`;
    yield { kind: 'small', what, elements: [smallest.element] };
  }
}

/** Texts that the line or the border of a shape runs through, where nothing hides it. */
function* crossedTexts(shape: PaintedShape, drawing: PaintedDrawing): Generator<ReaderFault> {
  const near = drawing.texts.filter(
    ({ bounds }) =>
      bounds.left < shape.bounds.right + tolerance &&
      bounds.right > shape.bounds.left - tolerance &&
      bounds.top < shape.bounds.bottom + tolerance &&
      bounds.bottom > shape.bounds.top - tolerance,
  );
  if (near.length === 0) return;
  const crossed = new Set<PaintedText>();
  for (const { point } of outline(shape)) {
    for (const text of near) {
      if (crossed.has(text) || !isInside(text, point)) continue;
      const ground = groundAt(drawing, point, shape.order);
      const paint = shape.stroke[3] > 0.05 ? shape.stroke : shape.fill;
      const isSeen =
        contrast(over(paint, ground), ground) > visibleContrast && !isHidden(point, shape, drawing);
      if (isSeen) crossed.add(text);
    }
  }
  for (const text of crossed) {
    const what = `${name(text)} by ${name(shape)}`;
    yield { kind: 'crossed', what, elements: [text.element, shape.element] };
  }
}

const isHidden = (point: Point, { order }: PaintedShape, { shapes }: PaintedDrawing) =>
  shapes.some((later) => later.order > order && later.fill[3] > 0.9 && isFilledAt(later, point));

function* edgeFaults({ shapes }: PaintedDrawing): Generator<ReaderFault> {
  const boxes = shapes.filter(
    ({ element, fill }) =>
      fill[3] > 0 && element.closest('.dravik-node, .dravik-edge-label') !== null,
  );
  const edges = shapes.filter(({ element }) =>
    element.matches('.dravik-edge > :is(path:first-child, .dravik-stretch)'),
  );
  for (const edge of edges) {
    const points = outline(edge);
    const length = points.at(-1)?.at ?? 0;
    const inner = points.filter(({ at }) => at > edgeEnd && at < length - edgeEnd);
    for (const box of boxes) {
      const id = idOf(box.element);
      if (id !== undefined && id === idOf(edge.element)) continue; // its own label
      if (!inner.some(({ point }) => isDeepInside(box, point))) continue;
      const what = `${name(edge)} through ${name(box)}`;
      yield { kind: 'edge', what, elements: [edge.element, box.element] };
    }
  }
}

const idOf = (element: Element) =>
  element.closest('[data-id]')?.getAttribute('data-id') ?? undefined;

const isDeepInside = (box: PaintedShape, { x, y }: Point) =>
  [-2, 2].every(
    (step) => isFilledAt(box, { x: x + step, y }) && isFilledAt(box, { x, y: y + step }),
  );

function* partsBeyond({ shapes, texts, width, height }: PaintedDrawing): Generator<ReaderFault> {
  for (const part of [...shapes, ...texts]) {
    const { left, top, right, bottom } = part.bounds;
    const reach = Math.max(-left, -top, right - width, bottom - height);
    if (reach > tolerance) {
      const what = `${name(part)} by ${reach.toFixed(0)}`;
      yield { kind: 'beyond', what, elements: [part.element] };
    }
  }
}

function* emptySides({ shapes, texts, width, height }: PaintedDrawing): Generator<ReaderFault> {
  const bounds = [...shapes, ...texts].map((part) => part.bounds);
  const reach = (side: keyof Bounds, pick: (...values: number[]) => number) =>
    pick(...bounds.map((each) => each[side]));
  const sides = {
    left: reach('left', Math.min),
    top: reach('top', Math.min),
    right: width - reach('right', Math.max),
    bottom: height - reach('bottom', Math.max),
  };
  for (const [side, room] of Object.entries(sides)) {
    if (room > widestEmptySide) {
      yield { kind: 'empty', what: `${side} by ${room.toFixed(0)}`, elements: [] };
    }
  }
}

/** Points along the line or border of a shape, each with its distance from the beginning. */
function outline({ element, outwards }: PaintedShape) {
  const length = element.getTotalLength();
  const count = Math.ceil(length / sampleDistance);
  return Array.from({ length: count + 1 }, (_, index) => {
    const at = (length * index) / (count || 1);
    return { at, point: outwards.transformPoint(element.getPointAtLength(at)) };
  });
}

/** The middle of a line of letters, or a place further left or right. */
function pointIn({ corners }: PaintedText, share: number): Point {
  const [begin = origin, end = origin, , below = origin] = corners;
  return {
    x: begin.x + (end.x - begin.x) * share + (below.x - begin.x) / 2,
    y: begin.y + (end.y - begin.y) * share + (below.y - begin.y) / 2,
  };
}

const origin: Point = { x: 0, y: 0 };

const isInside = (text: PaintedText, point: Point) =>
  isWithin(text.bounds, point) && !areApart(text.corners, [point]);

const overlap = (one: PaintedText, other: PaintedText) =>
  !areApart(one.corners, other.corners) && !areApart(other.corners, one.corners);

/** Whether a line along a side of the first shape parts it from the others; both reach a bit less far than they do. */
function areApart(corners: readonly Point[], others: readonly Point[]): boolean {
  return corners.some((corner, index) => {
    const next = corners[(index + 1) % corners.length] ?? corner;
    const length = Math.hypot(next.x - corner.x, next.y - corner.y) || 1;
    // The corners go round clockwise, so the inside lies to the right.
    const depth = ({ x, y }: Point) =>
      ((next.x - corner.x) * (y - corner.y) - (next.y - corner.y) * (x - corner.x)) / length;
    return others.every((other) => depth(other) < tolerance);
  });
}

function name(part: PaintedShape | PaintedText): string {
  if ('text' in part) return `"${part.text}"`;
  const { element } = part;
  const owner = element.closest('[class]');
  const id = idOf(element);
  return `${element.tagName}.${owner?.getAttribute('class')?.split(' ')[0]}${id ? `[${id}]` : ''}`;
}
