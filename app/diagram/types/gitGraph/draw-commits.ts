import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { seriesColor } from '../../kit/drawing/theme-variables';
import type { Point } from '../../layout/route-points';
import type { DrawnArea } from './drawn-area';
import {
  tagGapAcross,
  tagGapAlong,
  tagNotch,
  tagTextStart,
  tagWidth,
  type GitSettings,
} from './lanes';
import { commitRadius, diagonal, type PlacedCommit } from './records';
import type { CommitType } from './repository';

const commitMargin = 8;
/** From the middle of a commit to its tags, and to a label beside it. */
const besideCommit = 13;
const plateMargin = 2;

export function drawCommit(
  placed: PlacedCommit,
  across: number,
  { rotateCommitLabel }: GitSettings,
  area: DrawnArea,
): string {
  const { commit, lane, at, label } = placed;
  const { id, type, customType, message } = commit;
  const point = area.place(at, across);
  area.coverBox(point.x - commitMargin, point.y - commitMargin, 2 * commitMargin, 2 * commitMargin);
  const drawnType = customType ?? type;
  const classes = `dravik-commit dravik-commit-${drawnType}${customType ? ' dravik-commit-merge' : ''}`;
  // Merges and picks have messages of the engine's own.
  const isPlain = type !== 'merge' && type !== 'cherry-pick';
  const title = isPlain && message ? `<title>${escapeSourceText(message)}</title>` : '';
  const text = !label
    ? ''
    : rotateCommitLabel
      ? drawTurnedLabel(label, point, area)
      : drawUprightLabel(label, point, area);
  return (
    `<g class="${classes}" data-id="${escapeSourceText(id)}">${title}` +
    `${drawMark(drawnType, point, seriesColor(lane))}${text}${drawTags(placed.tags, point, area)}</g>`
  );
}

function drawMark(type: CommitType, { x, y }: Point, colour: string): string {
  const place = (dx: number, dy: number) => `${svgNum(x + dx)},${svgNum(y + dy)}`;
  const circle = (radius: number, paint: string, dx = 0, dy = 0) =>
    `<circle cx="${svgNum(x + dx)}" cy="${svgNum(y + dy)}" r="${radius}"${paint}/>`;
  const fill = ` fill="${colour}"`;
  const ground = ' fill="var(--_bg)"';
  const disc = circle(commitRadius, fill);
  const stroke = ' stroke="var(--_bg)" stroke-width="1.5"';
  switch (type) {
    case 'highlight':
      return drawBox(x - 8, y - 8, 16, 16, ` rx="2"${fill}`);
    case 'merge':
      return circle(6, `${ground} stroke="${colour}" stroke-width="2"`) + circle(2.5, fill);
    case 'reverse':
      return `${disc}<path d="M${place(-3, -3)}l6,6M${place(-3, 3)}l6,-6"${stroke} stroke-linecap="round"/>`;
    case 'cherry-pick':
      return (
        `${disc}<path d="M${place(-2.6, 1)}L${place(0.8, -4.2)}L${place(2.6, 1)}" fill="none"${stroke} stroke-linejoin="round"/>` +
        circle(1.8, ground, -2.6, 2.2) +
        circle(1.8, ground, 2.6, 2.2)
      );
    case 'normal':
      return disc;
  }
}

/** A label on a plate, since lanes and edges lead under it. */
function drawPlate(label: LabelLayout, x: number, y: number, attrs = ''): string {
  const width = label.width + 2 * plateMargin;
  const height = label.height - 2 * plateMargin;
  const plate = drawBox(x - width / 2, y - height / 2, width, height, ' rx="3" fill="var(--_bg)"');
  return `<g class="dravik-commit-label"${attrs}>${plate}${drawLabel(label, x, y, '')}</g>`;
}

/** Ends near its commit and comes from below, or from the left in an upright graph. */
function drawTurnedLabel(label: LabelLayout, { x, y }: Point, area: DrawnArea): string {
  const half = (diagonal * label.height) / 2;
  const isUpright = area.direction !== 'LR';
  const end = isUpright ? { x: x - 10 - half, y } : { x: x + 3, y: y + 10 + half };
  const reach = diagonal * label.width;
  const isRising = area.direction === 'BT';
  area.cover(
    { x: end.x - reach - half, y: isRising ? end.y - reach - half : end.y - half },
    { x: end.x + half, y: isRising ? end.y + half : end.y + reach + half },
  );
  const turn = `rotate(${isRising ? 45 : -45} ${svgNum(end.x)} ${svgNum(end.y)})`;
  return drawPlate(label, end.x - label.width / 2, end.y, ` transform="${turn}"`);
}

function drawUprightLabel(label: LabelLayout, { x, y }: Point, area: DrawnArea): string {
  const { width, height } = label;
  const isUpright = area.direction !== 'LR';
  const middle = isUpright
    ? { x: x - besideCommit - width / 2, y }
    : { x, y: y + besideCommit + height / 2 };
  area.coverBox(middle.x - width / 2, middle.y - height / 2, width, height);
  return drawPlate(label, middle.x, middle.y);
}

/** Behind each other on the right, or above each other with the first one on top. */
function drawTags(tags: readonly LabelLayout[], { x, y }: Point, area: DrawnArea): string {
  let offset = besideCommit;
  if (area.direction !== 'LR') {
    return tags
      .map((tag) => {
        const tip = { x: x + offset, y };
        offset += tagWidth(tag) + tagGapAlong;
        return drawTag(tag, tip, area);
      })
      .join('');
  }
  return tags
    .toReversed()
    .map((tag) => {
      const tip = { x: x - tagWidth(tag) / 2, y: y - offset - tag.height / 2 };
      offset += tag.height + tagGapAcross;
      return drawTag(tag, tip, area);
    })
    .join('');
}

/** A tag with its tip on the left. */
function drawTag(label: LabelLayout, { x, y }: Point, area: DrawnArea): string {
  const width = tagWidth(label);
  const half = label.height / 2;
  area.coverBox(x, y - half, width, label.height);
  const notch = svgNum(x + tagNotch);
  const d =
    `M${svgNum(x)},${svgNum(y)}L${notch},${svgNum(y - half)}` +
    `H${svgNum(x + width)}v${svgNum(label.height)}H${notch}Z`;
  return (
    `<g class="dravik-tag"><path d="${d}" fill="var(--_s)" stroke="var(--_b)" stroke-linejoin="round"/>` +
    `<circle cx="${notch}" cy="${svgNum(y)}" r="1.5" fill="var(--_b)"/>` +
    `${drawLabel(label, x + tagTextStart + label.width / 2, y, ' fill="var(--_fg)"')}</g>`
  );
}
