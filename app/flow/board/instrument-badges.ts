import type { Drawing } from '~/ui/icon-drawings';

import type { NodeRecord } from '../song/song-records';
import { partDrawings } from '../tables/device-drawings';
import { isPart } from '../tables/device-names';
import { instrumentDrawings } from '../tables/instrument-drawings';
import type { Point } from './board-places';

interface Sign {
  readonly at: Point;
  readonly size: number;
  readonly colour: string;
  /** In radians. */
  readonly angle?: number;
}

/** The small picture of what a node is. */
export function nodeDrawing(node: NodeRecord): Drawing {
  if (isPart(node)) return partDrawings[node.part];
  const { inst, duty } = node;
  return inst === 'square' || inst === 'sqlead' ? pulseWave(duty) : instrumentDrawings[inst];
}

/** Two periods of a square wave, as long up as it sounds. */
function pulseWave(duty: number): Drawing {
  const period = 8.5;
  const up = period * duty;
  const pulse = `v-9h${up}v9h${period - up}`;
  return { line: `M3.5 16.5${pulse}${pulse}` };
}

/** Draws one of the house's small pictures around a point. */
export function drawSign(
  c: CanvasRenderingContext2D,
  { line, dots, width = 0 }: Drawing,
  { at, size, colour, angle = 0 }: Sign,
): void {
  c.save();
  c.translate(at.x, at.y);
  c.rotate(angle);
  c.scale(size / 24, size / 24);
  c.translate(-12, -12);
  c.strokeStyle = colour;
  c.lineCap = 'round';
  c.lineJoin = 'round';
  c.lineWidth = 1.6;
  if (line) c.stroke(new Path2D(line));
  c.lineWidth = width;
  if (dots) c.stroke(new Path2D(dots));
  c.restore();
}
