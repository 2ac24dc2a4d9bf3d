import { drawBox } from '../../kit/drawing/box-drawing';
import { path } from '../../kit/drawing/svg-path';
import { circle, strokes } from '../../kit/shapes/shape-geometry';
import type { Box } from '../../layout/records';
import type { Strategy } from './model';
import { nodeRadius, ringRadius, squareSize, type PlacedNode } from './places';

const stroke = ' stroke="var(--_l)"';
const hollow = ` fill="var(--_bg)"${stroke}`;

const ringFills: Readonly<Record<Strategy, string>> = {
  outsource: 'var(--_m)',
  buy: 'var(--_a)',
  build: 'var(--_s)',
  market: 'var(--_bg)',
};

const marketReach = 1.2 * nodeRadius;
const marketRadius = 0.7 * nodeRadius;
const inertiaGap = 10;
const inertiaSize = { w: 4, h: 12 };

/** What a node is drawn as; an anchor is only its name. */
export function drawSymbol(placed: PlacedNode): string {
  const { node, isPipelineParent, x, y } = placed;
  const { kind, strategy } = node;
  if (kind === 'anchor') return '';
  const ring = strategy
    ? circle(
        ringRadius,
        ` class="dravik-wardley-${strategy}" fill="${ringFills[strategy]}"${stroke}`,
        x,
        y,
      )
    : '';
  const bar = inertiaBar(placed);
  const inertia = bar
    ? drawBox(
        bar.x - bar.w / 2,
        bar.y - bar.h / 2,
        bar.w,
        bar.h,
        ' class="dravik-wardley-inertia" fill="var(--_l)"',
      )
    : '';
  const symbol =
    strategy === 'market'
      ? marketSign(x, y)
      : isPipelineParent
        ? drawBox(x - squareSize / 2, y - squareSize / 2, squareSize, squareSize, hollow)
        : circle(nodeRadius, hollow, x, y);
  return ring + symbol + inertia;
}

/** Where the bar of a component stands that is hard to move. */
export function inertiaBar({ node, isPipelineParent, x, y }: PlacedNode): Box | undefined {
  if (!node.inertia) return undefined;
  const reach = isPipelineParent ? squareSize / 2 : nodeRadius;
  const left = x + reach + inertiaGap + (node.strategy ? inertiaGap : 0);
  return { x: left + inertiaSize.w / 2, y, ...inertiaSize };
}

/** Three circles that are joined. */
function marketSign(x: number, y: number): string {
  const corners = [-90, 30, 150].map((degrees) => {
    const angle = (degrees * Math.PI) / 180;
    return { x: x + marketReach * Math.cos(angle), y: y + marketReach * Math.sin(angle) };
  });
  const outline = corners.map((corner) => path`${corner.x},${corner.y}`).join('L');
  return (
    strokes(`M${outline}Z`, stroke) +
    corners.map((corner) => circle(marketRadius, hollow, corner.x, corner.y)).join('')
  );
}
