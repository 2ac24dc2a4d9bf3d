import type { Side } from '../../layout/sides';
import type { Point } from '../../layout/route-points';
import type { FormedBox } from './outlines';

/** Lines that run beside each other keep this distance. */
const lineClearance = 6;
const frameClearance = 3;
const portStep = 12;
const mostPorts = 4;

/** A line along an axis: where it lies across it, and from where to where it runs. */
interface Line {
  readonly at: number;
  readonly from: number;
  readonly to: number;
}

interface Lines {
  readonly upright: Line[];
  readonly level: Line[];
}

/** What the routes so far have taken, so that later ones find places of their own. */
export class RouteGrid {
  /** How many routes didn't find a free way. */
  squeezed = 0;
  private readonly taken: Lines = { upright: [], level: [] };
  private readonly frames: Lines = { upright: [], level: [] };
  private readonly claims = new Map<FormedBox, { readonly side: Side; readonly at: number }[]>();

  /** Whether a new line from one point to the other, along an axis, has room beside others and the borders of boundaries. */
  isFree(from: Point, to: Point): boolean {
    const { kind, line } = lineBetween(from, to);
    const isNear = (distance: number) => (other: Line) =>
      Math.abs(other.at - line.at) < distance && other.from < line.to && line.from < other.to;
    return (
      !this.taken[kind].some(isNear(lineClearance)) &&
      !this.frames[kind].some(isNear(frameClearance))
    );
  }

  /** How often a line of pieces along the axes crosses those that are there. */
  crossings(points: readonly Point[]): number {
    let count = 0;
    for (let index = 1; index < points.length; index++) {
      const from = points[index - 1];
      const to = points[index];
      if (!from || !to || !isAlongAxis(from, to)) continue;
      const { kind, line } = lineBetween(from, to);
      for (const other of this.taken[kind === 'upright' ? 'level' : 'upright']) {
        if (
          other.from < line.at &&
          line.at < other.to &&
          line.from < other.at &&
          other.at < line.to
        ) {
          count++;
        }
      }
    }
    return count;
  }

  /** Notes the border of a boundary. */
  frame({ x, y, w, h }: FormedBox): void {
    const [left, right, top, bottom] = [x - w / 2, x + w / 2, y - h / 2, y + h / 2];
    for (const at of [left, right]) this.frames.upright.push({ at, from: top, to: bottom });
    for (const at of [top, bottom]) this.frames.level.push({ at, from: left, to: right });
  }

  /** Notes a route. Slanted pieces are passed over. */
  take(points: readonly Point[]): void {
    for (const [index, to] of points.entries()) {
      const from = points[index - 1];
      if (!from || !isAlongAxis(from, to)) continue;
      const { kind, line } = lineBetween(from, to);
      this.taken[kind].push(line);
    }
  }

  /** Free places to meet a side of a box: the one nearest to `wish` first, or that one alone when none is free. */
  ports(box: FormedBox, side: Side, wish: number, from: number, to: number): readonly number[] {
    const claimed = (this.claims.get(box) ?? []).filter((claim) => claim.side === side);
    const free = [0, 1, -1, 2, -2, 3, -3, 4, -4]
      .map((step) => wish + step * portStep)
      .filter(
        (port) =>
          port >= from && port <= to && claimed.every(({ at }) => Math.abs(at - port) >= portStep),
      );
    return free.length > 0 ? free.slice(0, mostPorts) : [wish];
  }

  claim(box: FormedBox, side: Side, at: number): void {
    const claims = this.claims.get(box) ?? [];
    this.claims.set(box, claims);
    claims.push({ side, at });
  }
}

function lineBetween(from: Point, to: Point) {
  const isUpright = from.x === to.x;
  const [at, start, end] = isUpright ? [from.x, from.y, to.y] : [from.y, from.x, to.x];
  const line = { at, from: Math.min(start, end), to: Math.max(start, end) };
  return { kind: isUpright ? ('upright' as const) : ('level' as const), line };
}

const isAlongAxis = (from: Point, to: Point) => from.x === to.x || from.y === to.y;
