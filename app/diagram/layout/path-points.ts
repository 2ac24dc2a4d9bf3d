import type { Point } from './route-points';

/** How many straight pieces stand for one curve or arc: enough to find out where it runs. */
const roughPieces = 8;

const commandOrNumber = /[A-DF-Z]|-?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/g;

/** Path data of absolute commands, which are all that the diagrams write, as numbers in the form of `EdgePath.tokens`. */
export function pathTokens(data: string): number[] {
  const tokens: number[] = [];
  let countAt = -1;
  for (const [part] of data.matchAll(commandOrNumber)) {
    if (part >= 'A') {
      countAt = tokens.push(part.charCodeAt(0), 0) - 1;
    } else if (countAt >= 0) {
      tokens.push(Number(part));
      tokens[countAt] = tokens.length - countAt - 1;
    }
  }
  return tokens;
}

/** The path as lines of points, one for each of its parts. */
export function flattenPath(tokens: readonly number[], piecesPerCurve = roughPieces): Point[][] {
  const shares = Array.from({ length: piecesPerCurve }, (_, at) => (at + 1) / piecesPerCurve);
  const lines: Point[][] = [];
  let line: Point[] = [];
  let pen: Point = { x: 0, y: 0 };
  const add = (...points: Point[]) => {
    line.push(...points);
    pen = points.at(-1) ?? pen;
  };

  for (let at = 0; at < tokens.length; at += 2 + (tokens[at + 1] ?? 0)) {
    const command = String.fromCharCode(tokens[at] ?? 0);
    const values = tokens.slice(at + 2, at + 2 + (tokens[at + 1] ?? 0));
    if (command === 'M') lines.push((line = []));
    const size = valuesPerPiece.get(command) ?? 2;
    for (let start = 0; start + size <= values.length; start += size) {
      const piece = values.slice(start, start + size);
      const [first = 0, second = 0, , largeArc, sweep, x = 0, y = 0] = piece;
      if (command === 'H') add({ x: first, y: pen.y });
      else if (command === 'V') add({ x: pen.x, y: first });
      else if (command === 'A')
        add(...arcPoints(pen, first, second, !!largeArc, !!sweep, { x, y }, shares));
      else if (size > 2) add(...curvePoints(pen, piece, shares));
      else add({ x: first, y: second });
    }
  }
  return lines;
}

const valuesPerPiece: ReadonlyMap<string, number> = new Map([
  ['H', 1],
  ['V', 1],
  ['C', 6],
  ['Q', 4],
  ['A', 7],
]);

function curvePoints(from: Point, values: readonly number[], shares: readonly number[]): Point[] {
  const frame = [from];
  for (let at = 0; at < values.length; at += 2) {
    frame.push({ x: values[at] ?? 0, y: values[at + 1] ?? 0 });
  }
  return shares.map((share) => pointOnCurve(frame, share));
}

/** Halves the frame of control points until one is left. */
function pointOnCurve(frame: readonly Point[], share: number): Point {
  const [first = { x: 0, y: 0 }, ...rest] = frame;
  if (rest.length === 0) return first;
  const inner = rest.map((to, at) => {
    const from = frame[at] ?? to;
    return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
  });
  return pointOnCurve(inner, share);
}

/** An arc of an ellipse that isn't turned. */
function arcPoints(
  from: Point,
  radiusX: number,
  radiusY: number,
  largeArc: boolean,
  sweep: boolean,
  to: Point,
  shares: readonly number[],
): Point[] {
  const halfX = (from.x - to.x) / 2;
  const halfY = (from.y - to.y) / 2;
  if (!radiusX || !radiusY || (!halfX && !halfY)) return [to];

  const stretch = Math.max(1, Math.hypot(halfX / radiusX, halfY / radiusY));
  const rx = Math.abs(radiusX) * stretch;
  const ry = Math.abs(radiusY) * stretch;
  const chord = (halfX / rx) ** 2 + (halfY / ry) ** 2;
  const aside = Math.sqrt(Math.max(0, 1 / chord - 1)) * (largeArc === sweep ? -1 : 1);
  const middle = { x: (aside * rx * halfY) / ry, y: (-aside * ry * halfX) / rx };

  const start = Math.atan2((halfY - middle.y) / ry, (halfX - middle.x) / rx);
  let turn = Math.atan2((-halfY - middle.y) / ry, (-halfX - middle.x) / rx) - start;
  if (sweep && turn < 0) turn += 2 * Math.PI;
  if (!sweep && turn > 0) turn -= 2 * Math.PI;
  const centre = { x: middle.x + (from.x + to.x) / 2, y: middle.y + (from.y + to.y) / 2 };
  return shares.map((share) => ({
    x: centre.x + rx * Math.cos(start + turn * share),
    y: centre.y + ry * Math.sin(start + turn * share),
  }));
}
