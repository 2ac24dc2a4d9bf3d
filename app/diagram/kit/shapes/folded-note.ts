import { shapePath, strokes } from './shape-geometry';
import { path } from '../drawing/svg-path';

/** A sheet around (0, 0) whose top right corner is folded over. */
export function foldedNote(
  w: number,
  h: number,
  fold: number,
  fillAttrs: string,
  lineAttrs: string,
): string {
  const [right, bottom] = [w / 2, h / 2];
  const crease = right - fold;
  const round = ' stroke-linejoin="round"';
  return (
    shapePath(
      path`M${-right},${-bottom}H${crease}L${right},${fold - bottom}V${bottom}H${-right}Z`,
      round + fillAttrs,
    ) + strokes(path`M${crease},${-bottom}V${fold - bottom}H${right}`, round + lineAttrs)
  );
}
