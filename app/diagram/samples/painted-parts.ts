/** Where something lies in a drawing, in the drawing's own units. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** A shape that shows, with its colours as the page resolves them. */
export interface PaintedShape {
  readonly element: SVGGeometryElement;
  /** Counts everything that is painted, from the ground up. */
  readonly order: number;
  readonly bounds: Bounds;
  readonly fill: Rgba;
  readonly stroke: Rgba;
  /** From the drawing's units to the element's own. */
  readonly inwards: DOMMatrix;
  readonly outwards: DOMMatrix;
}

/** A stretch of letters in one line and one font. */
export interface PaintedText {
  readonly element: SVGTextContentElement;
  readonly order: number;
  readonly text: string;
  /** The size of its letters in the drawing's units. */
  readonly size: number;
  readonly ink: Rgba;
  /** Around the letters, clockwise from where the line begins. */
  readonly corners: readonly Point[];
  readonly bounds: Bounds;
}

export interface PaintedDrawing {
  readonly shapes: readonly PaintedShape[];
  readonly texts: readonly PaintedText[];
  readonly width: number;
  readonly height: number;
  /** How much the page shrinks it. */
  readonly scale: number;
  /** The colour of the page under it. */
  readonly ground: Rgba;
}

/** How far letters reach above and below their line, as shares of their size. */
const ascent = 0.76;
const descent = 0.1;

/** Reads what a drawing in the page shows. */
export function readPaintedDrawing(svg: SVGSVGElement): PaintedDrawing {
  const shapes: PaintedShape[] = [];
  const texts: PaintedText[] = [];
  const root = toScreen(svg);
  const toDrawing = root.inverse();
  for (const [order, element] of Array.from(svg.querySelectorAll('*')).entries()) {
    if (element.closest('defs, clipPath, mask, marker, title, desc, .dravik-icon')) continue;
    if (element instanceof SVGGeometryElement) {
      const shape = readShape(element, order, toDrawing);
      if (shape) shapes.push(shape);
    } else if (element instanceof SVGTextContentElement && element.childElementCount === 0) {
      const text = readText(element, order, toDrawing);
      if (text) texts.push(text);
    }
  }
  const { width, height } = svg.viewBox.baseVal;
  return { shapes, texts, width, height, scale: lengthOf(root), ground: pageGround(svg) };
}

function readShape(
  element: SVGGeometryElement,
  order: number,
  toDrawing: DOMMatrix,
): PaintedShape | undefined {
  const style = getComputedStyle(element);
  const opacity = opacityOf(element);
  const fill = paint(element, style.fill, opacity * Number(style.fillOpacity));
  const hasStroke = Number.parseFloat(style.strokeWidth) > 0;
  const stroke = paint(
    element,
    style.stroke,
    hasStroke ? opacity * Number(style.strokeOpacity) : 0,
  );
  if (fill[3] + stroke[3] < 0.05 || style.visibility === 'hidden') return undefined;
  const outwards = toDrawing.multiply(toScreen(element));
  const { x, y, width, height } = element.getBBox();
  const corners = [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ].map((corner) => outwards.transformPoint(corner));
  const inwards = outwards.inverse();
  return { element, order, bounds: boundsOf(corners), fill, stroke, inwards, outwards };
}

function readText(
  element: SVGTextContentElement,
  order: number,
  toDrawing: DOMMatrix,
): PaintedText | undefined {
  const written = element.textContent ?? '';
  const text = written.trim();
  const style = getComputedStyle(element);
  const ink = paint(element, style.fill, opacityOf(element) * Number(style.fillOpacity));
  const count = element.getNumberOfChars();
  if (!text || count === 0 || ink[3] < 0.05) return undefined;
  const begin = element.getStartPositionOfChar(0);
  const end = element.getEndPositionOfChar(count - 1);
  const outwards = toDrawing.multiply(toScreen(element));
  const size = Number.parseFloat(style.fontSize);
  const corners = [
    { x: begin.x, y: begin.y - size * ascent },
    { x: end.x, y: end.y - size * ascent },
    { x: end.x, y: end.y + size * descent },
    { x: begin.x, y: begin.y + size * descent },
  ].map((corner) => outwards.transformPoint(corner));
  const bounds = boundsOf(corners);
  return { element, order, text, size: size * lengthOf(outwards), ink, corners, bounds };
}

const toScreen = (element: SVGGraphicsElement) =>
  DOMMatrix.fromMatrix(element.getScreenCTM() ?? undefined);

const lengthOf = ({ a, b }: DOMMatrix) => Math.hypot(a, b);

const boundsOf = (points: readonly Point[]): Bounds => ({
  left: Math.min(...points.map(({ x }) => x)),
  top: Math.min(...points.map(({ y }) => y)),
  right: Math.max(...points.map(({ x }) => x)),
  bottom: Math.max(...points.map(({ y }) => y)),
});

function opacityOf(element: Element): number {
  let opacity = 1;
  for (let at: Element | null = element; at instanceof SVGElement; at = at.parentElement) {
    opacity *= Number(getComputedStyle(at).opacity);
  }
  return opacity;
}

const colours = new Map<string, Rgba>();
const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
const clear: Rgba = [0, 0, 0, 0];

/** A colour of a style sheet; of a run of colours, the first one. */
function paint(element: Element, css: string, opacity: number): Rgba {
  const server = /^url\("#(.*)"\)/.exec(css)?.[1];
  const stop = server && element.ownerDocument.getElementById(server)?.querySelector('stop');
  const [red, green, blue, alpha] = colourOf(stop ? getComputedStyle(stop).stopColor : css);
  return [red, green, blue, alpha * opacity];
}

function colourOf(css: string): Rgba {
  if (css === 'none' || !canvas) return clear;
  let colour = colours.get(css);
  if (!colour) {
    canvas.clearRect(0, 0, 1, 1);
    canvas.fillStyle = css;
    canvas.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0, alpha = 0] = canvas.getImageData(0, 0, 1, 1).data;
    colours.set(css, (colour = [red, green, blue, alpha / 255]));
  }
  return colour;
}

function pageGround(svg: Element): Rgba {
  for (let at = svg.parentElement; at; at = at.parentElement) {
    const colour = colourOf(getComputedStyle(at).backgroundColor);
    if (colour[3] === 1) return colour;
  }
  return [255, 255, 255, 1];
}

/** Whether the inside of a shape shows at a point. */
export const isFilledAt = ({ element, fill, bounds, inwards }: PaintedShape, point: Point) =>
  fill[3] > 0 && isWithin(bounds, point) && element.isPointInFill(inwards.transformPoint(point));

export const isWithin = ({ left, top, right, bottom }: Bounds, { x, y }: Point, margin = 0) =>
  x >= left - margin && x <= right + margin && y >= top - margin && y <= bottom + margin;

/** The colour that shows at a point under what is painted there from `order` on. */
export function groundAt({ shapes, ground }: PaintedDrawing, point: Point, order: number): Rgba {
  let colour = ground;
  for (const shape of shapes) {
    if (shape.order >= order) break;
    if (isFilledAt(shape, point)) colour = over(shape.fill, colour);
  }
  return colour;
}

export function over([red, green, blue, alpha]: Rgba, below: Rgba): Rgba {
  const mix = (upper: number, lower: number) => upper * alpha + lower * (1 - alpha);
  return [mix(red, below[0]), mix(green, below[1]), mix(blue, below[2]), 1];
}

/** From 1 for equal colours to 21 for black on white. */
export function contrast(one: Rgba, other: Rgba): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

function luminance([red, green, blue]: Rgba): number {
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((channel) =>
    channel <= 10 ? channel / 255 / 12.92 : ((channel / 255 + 0.055) / 1.055) ** 2.4,
  );
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}
