import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';

export interface Segment {
  readonly from: Point;
  readonly to: Point;
}

/** With more lines and boxes than these, labels stand at their first place. */
const mostObstacles = 1500;
/** How bad it is when a label meets a box or a line. */
const boxCost = 10;
const lineCost = 3;
/** Beyond the field it makes the whole map smaller. */
const beyondCost = 2;
const clearance = 1;

/** A place for a label; the further it is from what it names, the more it costs. */
export interface Spot extends Box {
  readonly cost?: number;
}

/** Finds places for labels between everything else that is on a map. */
export class FreeSpots {
  private readonly boxes: Box[] = [];
  private readonly lines: Segment[] = [];

  /** `width` is that of the field, which begins at 0. */
  constructor(private readonly width: number) {}

  addBox(box: Box): void {
    this.boxes.push(box);
  }

  addLine(line: Segment): void {
    this.lines.push(line);
  }

  /** Takes the first of the best places for a label, which is then occupied. */
  take(spots: readonly [Spot, ...Spot[]]): Spot {
    let [best] = spots;
    if (this.boxes.length + this.lines.length <= mostObstacles) {
      let least = Infinity;
      for (const spot of spots) {
        const cost = this.costOf(spot);
        if (cost < least) {
          best = spot;
          least = cost;
        }
      }
    }
    this.addBox(best);
    return best;
  }

  /** Whether a line runs through a box. */
  isCrossed(box: Box): boolean {
    return this.lines.some((line) => crosses(line, box));
  }

  isOccupied(box: Box): boolean {
    return this.boxes.some((other) => overlap(box, other));
  }

  private costOf(spot: Spot): number {
    const { x, w, cost: own = 0 } = spot;
    let cost = x < w / 2 || x + w / 2 > this.width ? own + beyondCost : own;
    for (const box of this.boxes) if (overlap(spot, box)) cost += boxCost;
    for (const line of this.lines) if (crosses(line, spot)) cost += lineCost;
    return cost;
  }
}

const overlap = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 + clearance &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2;

function crosses({ from, to }: Segment, { x, y, w: width, h }: Box): boolean {
  const w = width + 2 * clearance;
  const isFar =
    Math.min(from.x, to.x) > x + w / 2 ||
    Math.max(from.x, to.x) < x - w / 2 ||
    Math.min(from.y, to.y) > y + h / 2 ||
    Math.max(from.y, to.y) < y - h / 2;
  return !isFar && segmentEntry({ x, y, w, h }, from, to) <= 1;
}
