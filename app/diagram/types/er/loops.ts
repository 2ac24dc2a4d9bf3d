import type { LabelLayout } from '../../kit/drawing/label-types';
import { path } from '../../kit/drawing/svg-path';
import type { Box, CompoundEdge, MarkedPath } from '../../layout/records';

const leastBand = 38;
/** The straight run at both ends, where the markers stand. */
const straight = 18;
/** How far the controls of the curve lie beyond it. */
const reach = 28;
const curveDepth = straight + 0.75 * reach;
const labelDistance = 45;
const cornerMargin = 8;
/** Beyond a loop's label, and before the next table. */
const spare = 4;

interface Loop {
  readonly edge: CompoundEdge;
  readonly label: LabelLayout;
  /** The length of the table's side that it takes. */
  readonly band: number;
}

/** The relationships of one table, or subgraph, to itself: side by side under it, or one below the other at its right. */
export class SelfLoops {
  private readonly loops: Loop[] = [];

  constructor(private readonly isBelow: boolean) {}

  add(edge: CompoundEdge, label: LabelLayout): void {
    const length = this.isBelow ? label.width + 12 : label.height + 6;
    this.loops.push({ edge, label, band: Math.max(leastBand, length) });
  }

  /** The least size of a table that has a side long enough. */
  get leastSize(): { readonly w: number; readonly h: number } {
    const length = this.bandSum > 0 ? this.bandSum + cornerMargin : 0;
    return this.isBelow ? { w: length, h: 0 } : { w: 0, h: length };
  }

  private get bandSum(): number {
    return this.loops.reduce((sum, { band }) => sum + band, 0);
  }

  /** How much larger the table's box in the layout is, on both sides: loops have room at one of them. */
  get room(): { readonly w: number; readonly h: number } {
    if (this.loops.length === 0) return { w: 0, h: 0 };
    const extent = this.loops.reduce(
      (most, { label }) => Math.max(most, this.isBelow ? label.height : label.width),
      0,
    );
    const length = 2 * (labelDistance + spare + extent);
    return this.isBelow ? { w: 0, h: length } : { w: length, h: 0 };
  }

  /** What the loops around a table in its place take up beside it, without their labels. */
  extentAt({ x, y, w, h }: Readonly<Box>): Box {
    const depth = this.loops.length > 0 ? curveDepth : 0;
    return this.isBelow
      ? { x, y: y + (h + depth) / 2, w, h: depth }
      : { x: x + (w + depth) / 2, y, w: depth, h };
  }

  /** The paths of the loops around a table in its place, by their edges, which get the places of their labels. */
  pathsAt({ x, y, w, h }: Readonly<Box>): ReadonlyMap<CompoundEdge, MarkedPath> {
    const paths = new Map<CompoundEdge, MarkedPath>();
    const side = this.isBelow ? w : h;
    const scale = Math.min(1, Math.max(side - cornerMargin, 0) / this.bandSum);
    let start = (-this.bandSum * scale) / 2;
    for (const { edge, label, band } of this.loops) {
      const length = band * scale;
      const half = Math.max(Math.min(length / 2 - 6, 13), 1);
      const middle = start + length / 2;
      start += length;
      if (this.isBelow) {
        edge.labelX = x + middle;
        edge.labelY = y + h / 2 + labelDistance + label.height / 2;
        paths.set(edge, loopBelow(x + middle, y + h / 2, half));
      } else {
        edge.labelX = x + w / 2 + labelDistance + label.width / 2;
        edge.labelY = y + middle;
        paths.set(edge, loopBeside(x + w / 2, y + middle, half));
      }
    }
    return paths;
  }
}

function loopBelow(x: number, y: number, half: number): MarkedPath {
  const [left, right, turn, control] = [x - half, x + half, y + straight, y + straight + reach];
  return {
    d: path`M${left},${y}V${turn}C${left},${control} ${right},${control} ${right},${turn}V${y}`,
    sx: left,
    sy: y,
    sdx: 0,
    sdy: -1,
    ex: right,
    ey: y,
    edx: 0,
    edy: -1,
  };
}

function loopBeside(x: number, y: number, half: number): MarkedPath {
  const [top, bottom, turn, control] = [y - half, y + half, x + straight, x + straight + reach];
  return {
    d: path`M${x},${top}H${turn}C${control},${top} ${control},${bottom} ${turn},${bottom}H${x}`,
    sx: x,
    sy: top,
    sdx: -1,
    sdy: 0,
    ex: x,
    ey: bottom,
    edx: -1,
    edy: 0,
  };
}
