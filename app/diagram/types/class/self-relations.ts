import { svgNum } from '../../engine/svg-text';
import { path } from '../../kit/drawing/svg-path';
import { loopGap } from '../../kit/shapes/loop-room';
import type { MarkedPath } from '../../layout/records';
import { besideLine, type PlacedCardinality } from './relation-ends';
import { markerInset } from './relation-markers';
import type { EdgeDrawing, NodeDrawing } from './sizes';

const reachStep = 8;
const leastSpread = 8;
const spreadStep = 6;
const labelGap = 4;

/** The relations of classes to themselves: loops on the right side, each around those before it. */
export class SelfRelations {
  private readonly orders = new Map<EdgeDrawing, number>();

  constructor(
    edges: readonly EdgeDrawing[],
    private readonly nodes: readonly NodeDrawing[],
  ) {
    const counts = new Map<number, number>();
    for (const drawing of edges) {
      const { src, dst } = drawing.box;
      if (src !== dst) continue;
      const order = counts.get(src) ?? 0;
      this.orders.set(drawing, order);
      counts.set(src, order + 1);
    }
  }

  /** Places the labels of the loops and returns the texts beside their ends. */
  placeTexts(): readonly PlacedCardinality[] {
    const places: PlacedCardinality[] = [];
    for (const drawing of this.orders.keys()) {
      const loop = this.loopOf(drawing);
      const { box, start, end } = drawing;
      if (!loop) continue;
      const { x, y, reach, spread } = loop;
      box.labelX = x + reach + labelGap + box.labelW / 2;
      box.labelY = y;
      // No path follows this route: it tells how far the loop reaches.
      box.route = [x + reach, y, 1];
      for (const [text, isAfter] of [
        [start, false],
        [end, true],
      ] as const) {
        if (text.h === 0) continue;
        const place = besideLine(x, y + (isAfter ? spread : -spread), 1, isAfter, text);
        places.push({ ...place, label: text.label, node: box.src });
      }
    }
    return places;
  }

  /** The path of a loop; nothing for other edges. */
  pathOf(drawing: EdgeDrawing): MarkedPath | undefined {
    const loop = this.loopOf(drawing);
    if (!loop) return undefined;
    const { x, y, reach, spread } = loop;
    const first = markerInset(drawing.edge.startKind);
    const last = markerInset(drawing.edge.endKind);
    const [top, bottom] = [y - spread, y + spread];
    return {
      d:
        path`M${x + first},${top}C${x + reach + first},${top} ${x + reach + last},${bottom}` +
        ` ${svgNum(x + last)},${svgNum(bottom)}`,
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

  private loopOf(drawing: EdgeDrawing) {
    const order = this.orders.get(drawing);
    const node = this.nodes[drawing.box.src];
    if (order === undefined || !node) return undefined;
    return {
      x: node.box.x + node.w / 2,
      y: node.box.y,
      reach: loopGap + reachStep * order,
      spread: Math.min(node.h / 2 - 4, leastSpread + spreadStep * order),
    };
  }
}
