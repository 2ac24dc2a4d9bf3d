import { escapeSourceText } from '../../engine/svg-text';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { arrowHead, arrowInset } from '../../layout/markers';
import { headPadding, lean, textGap, type Category, type Fishbone } from './fishbone';

const line = 'var(--_l)';
const inset = arrowInset('arrow_point');
/** The length of a bone that rises by 1. */
const slant = Math.hypot(lean, 1);

/** The drawing, with the spine's tip at (0, 0). */
export function drawFishbone(
  { head, categories, spineStart }: Fishbone,
  causeSize: number,
): string {
  const spine = path`M${spineStart},0H${-inset}`;
  return (
    `<path class="dravik-ishikawa-spine" d="${spine}" stroke="${line}"/>` +
    arrowHead('arrow_point', 0, 0, 1, 0, line) +
    categories.map((category) => drawCategory(category, causeSize)).join('') +
    drawHead(head)
  );
}

function drawHead({ node, label, width, height }: Fishbone['head']): string {
  const radius = height / 2;
  const outline = path`M0,${-radius}H${width - radius}A${radius},${radius} 0 0 1 ${width - radius},${radius}H0Z`;
  return (
    `<g class="dravik-ishikawa-head" data-id="${escapeSourceText(node.text)}">` +
    `<path d="${outline}"${nodePaint()} stroke-linejoin="round"/>` +
    drawLabel(
      label,
      headPadding + label.width / 2,
      0,
      ' class="dravik-label" font-weight="var(--_hw)"',
    ) +
    '</g>'
  );
}

function drawCategory(category: Category, causeSize: number): string {
  const { node, label, causes, isAbove, rise, boxWidth, boxHeight } = category;
  const side = isAbove ? -1 : 1;
  /** Where a place on the category's bones is, `away` from its own bone at that height. */
  const xAt = (away: number, height: number) => category.x + away - lean * height;
  const near = inset / slant;
  const bones = [
    path`M${xAt(0, near)},${side * near}L${xAt(0, rise)},${side * rise}`,
    ...causes.map(({ start, startRise, textEnd, rise: height }) =>
      startRise === height
        ? path`M${xAt(start, height)},${side * height}H${xAt(textEnd + textGap, height)}`
        : path`M${xAt(start, startRise)},${side * startRise}L${xAt(start, height)},${side * height}`,
    ),
  ].join('');
  const texts = causes.map((cause) => {
    const muted = cause.node.depth > 2 ? ' fill="var(--_m)"' : '';
    const x = xAt(cause.textEnd, cause.rise) - cause.label.width / 2;
    return drawLabel(cause.label, x, side * cause.rise, muted);
  });
  const boxX = xAt(0, rise);
  const boxY = side * (rise + boxHeight / 2);
  const box = `${nodePaint()}${roundedCornersStyle}`;
  return (
    `<g class="dravik-ishikawa-category" data-id="${escapeSourceText(node.text)}">` +
    `<path class="dravik-ishikawa-bones" d="${bones}" fill="none" stroke="${line}"/>` +
    arrowHead('arrow_point', category.x, 0, lean / slant, -side / slant, line) +
    drawBox(boxX - boxWidth / 2, boxY - boxHeight / 2, boxWidth, boxHeight, box) +
    drawLabel(label, boxX, boxY, ' class="dravik-label"') +
    layer('dravik-ishikawa-causes', texts.join(''), ` font-size="${causeSize}"`) +
    '</g>'
  );
}
