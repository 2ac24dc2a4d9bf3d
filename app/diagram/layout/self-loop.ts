import { svgNum } from '../engine/svg-text';
import type { MarkedPath } from './records';

const labelGap = 4;

/**
 * The path of a node's `index`th edge to itself, on its right side or its bottom, reaching `gap` out. Writes the label's
 * place into the edge.
 */
export function selfLoopPath(
  node: { readonly x: number; readonly y: number },
  w: number,
  h: number,
  index: number,
  onBottom: boolean,
  gap: number,
  endInset: number,
  edge: { readonly labelW: number; readonly labelH: number; labelX: number; labelY: number },
): MarkedPath {
  const spread = Math.min((onBottom ? w : h) / 2 - 4, 8 + 6 * index);
  const reach = gap + 8 * index;
  const length = Math.hypot(reach, spread) || 1;
  const out = reach / length;
  const along = spread / length;

  const place = (outward: number, aside: number) =>
    onBottom
      ? { x: node.x + aside, y: node.y + h / 2 + outward }
      : { x: node.x + w / 2 + outward, y: node.y + aside };
  const at = (outward: number, aside: number) => {
    const { x, y } = place(outward, aside);
    return `${svgNum(x)},${svgNum(y)}`;
  };

  const labelReach = reach + labelGap + (onBottom ? edge.labelH : edge.labelW) / 2;
  const label = place(labelReach, 0);
  edge.labelX = label.x;
  edge.labelY = label.y;

  const start = place(0, -spread);
  const end = place(0, spread);
  const controls = `${at(reach, -2 * spread)} ${at(reach, 2 * spread)}`;
  return {
    d: `M${at(0, -spread)}C${controls} ${at(out * endInset, spread + along * endInset)}`,
    sx: start.x,
    sy: start.y,
    sdx: onBottom ? 0 : -1,
    sdy: onBottom ? -1 : 0,
    ex: end.x,
    ey: end.y,
    edx: onBottom ? -along : -out,
    edy: onBottom ? -out : -along,
  };
}
