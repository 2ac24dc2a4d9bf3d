import { svgNum } from '../../engine/svg-text';
import { path } from '../../kit/drawing/svg-path';
import { addLoopRoom, loopGap } from '../../kit/shapes/loop-room';
import type { MarkedPath } from '../../layout/records';
import { besideLine, type PlacedCardinality } from './relation-ends';
import { markerInset } from './relation-markers';
import type { EdgeDrawing, NodeDrawing } from './sizes';

/** From the middle of a loop to its ends. */
const spread = 8;
const labelGap = 4;
/** Between the line at an end and the text beside it. */
const textGap = 7;
const bandGap = 6;
const cornerMargin = 8;

/** The height that a loop takes with the texts at its ends, above its middle and below it. */
const bandOf = ({ label, start, end }: EdgeDrawing) => {
  const [above, below] = [start, end].map(({ h }) =>
    Math.max((label.height + bandGap) / 2, spread + (h && textGap + h) + bandGap / 2),
  );
  return { above: above ?? 0, below: below ?? 0 };
};

/** The relations of classes to themselves: loops on the right side, one below the other. */
export class SelfRelations {
  /** How far below the middle of its class each one lies. */
  private readonly places = new Map<EdgeDrawing, number>();

  /** Classes grow where their loops need more room. */
  constructor(
    edges: readonly EdgeDrawing[],
    private readonly nodes: readonly NodeDrawing[],
  ) {
    const loops = new Map<NodeDrawing, EdgeDrawing[]>();
    for (const drawing of edges) {
      const { src, dst } = drawing.box;
      const node = nodes[src];
      if (!node || src !== dst) continue;
      const own = loops.get(node);
      if (own) own.push(drawing);
      else loops.set(node, [drawing]);
    }
    for (const [node, own] of loops) this.placeLoops(node, own);
  }

  private placeLoops(node: NodeDrawing, loops: readonly EdgeDrawing[]) {
    const [widest] = loops.toSorted((one, other) => other.box.labelW - one.box.labelW);
    if (widest) addLoopRoom(node.box, widest.box, false);
    if (loops.length === 1) {
      for (const drawing of loops) this.places.set(drawing, 0);
      return;
    }
    const bands = loops.map(bandOf);
    const height = bands.reduce((sum, { above, below }) => sum + above + below, 0);
    const more = Math.max(0, height + 2 * cornerMargin - node.h);
    node.h += more;
    node.box.h += more;
    let top = -height / 2;
    for (const [index, { above, below }] of bands.entries()) {
      const drawing = loops[index];
      if (drawing) this.places.set(drawing, top + above);
      top += above + below;
    }
  }

  /** Places the labels of the loops and returns the texts beside their ends. */
  placeTexts(): readonly PlacedCardinality[] {
    const places: PlacedCardinality[] = [];
    for (const drawing of this.places.keys()) {
      const loop = this.loopOf(drawing);
      const { box, start, end } = drawing;
      if (!loop) continue;
      const { x, y } = loop;
      box.labelX = x + loopGap + labelGap + box.labelW / 2;
      box.labelY = y;
      // No path follows this route: it tells how far the loop reaches.
      box.route = [{ x: x + loopGap, y, axis: 1 }];
      for (const [text, isAfter] of [
        [start, false],
        [end, true],
      ] as const) {
        if (text.h === 0) continue;
        const place = besideLine(x, y + (isAfter ? spread : -spread), 'right', isAfter, text);
        places.push({ ...place, label: text.label, node: box.src });
      }
    }
    return places;
  }

  /** The path of a loop; nothing for other edges. */
  pathOf(drawing: EdgeDrawing): MarkedPath | undefined {
    const loop = this.loopOf(drawing);
    if (!loop) return undefined;
    const { x, y } = loop;
    const first = markerInset(drawing.edge.startKind);
    const last = markerInset(drawing.edge.endKind);
    const [top, bottom] = [y - spread, y + spread];
    return {
      d:
        path`M${x + first},${top}C${x + loopGap + first},${top} ${x + loopGap + last},${bottom}` +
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

  /** Where the middle of a loop touches its class. */
  private loopOf(drawing: EdgeDrawing) {
    const place = this.places.get(drawing);
    const node = this.nodes[drawing.box.src];
    if (place === undefined || !node) return undefined;
    return { x: node.box.x + node.w / 2, y: node.box.y + place };
  }
}
