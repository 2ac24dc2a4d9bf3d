import type { LabelLayout } from '../../kit/drawing/label-types';
import { path } from '../../kit/drawing/svg-path';
import { drawEdgeOnGround } from '../../kit/shapes/edge-element';
import type { MarkedPath } from '../../layout/records';
import { loopLabelGap, loopReach } from './columns';
import { Extent } from './extent';
import type { Ground } from './ground';
import { figureHeight, isFigure } from './heads';
import { edgeOf, type Lane } from './lanes';
import type { SequencePlan } from './layout-model';
import {
  badgeHeight,
  dotRadius,
  drawBadge,
  drawDot,
  drawMessageHead,
  headInset,
} from './message-marks';
import type { SequenceMessage } from './model';
import type { SequenceSettings } from './sizes';

const loopHeight = 22;
const loopCorner = 6;
/** Between the arrow to a new actor whose head is a figure, and its lifeline. */
const figureReach = 18;

/** The rows so far, which a message adds itself to. */
export interface MessageRows {
  readonly plan: SequencePlan;
  readonly settings: SequenceSettings;
  readonly ground: Ground;
  readonly extent: Extent;
  readonly layers: { casings: string; edges: string; labels: string };
  /** Where the next row begins. */
  y: number;
}

/** Draws a message to another actor and returns where its line lies. */
export function drawArrow(
  rows: MessageRows,
  message: SequenceMessage,
  sender: Lane,
  receiver: Lane,
  label: LabelLayout,
  index: number,
  activating: number,
): number {
  const { line, joinsSender, joinsReceiver } = message;
  const { messageGap, messagePadding, smallSize } = rows.plan.sizes;
  const direction = receiver.x > sender.x ? 1 : -1;
  const { w, h, kind } = receiver.column;
  const isCreating = receiver.column.createdBy === message;
  // The name of a figure stands below it, out of the arrow's way.
  const headMiddle = (isFigure(kind) ? figureHeight : h) / 2;
  const labelRoom = messageGap + (label.height > 0 ? label.height + 2 : 6);
  const y = rows.y + Math.max(labelRoom, isCreating ? headMiddle + 6 : 0);

  let start = joinsSender ? sender.x + dotRadius * direction : edgeOf(sender, direction);
  let end = joinsReceiver
    ? receiver.x - dotRadius * direction
    : edgeOf(receiver, -direction, activating);
  if (isCreating) {
    receiver.top = y - headMiddle;
    receiver.lifeStart = receiver.top + h;
    if (!joinsReceiver) end = receiver.x - direction * (isFigure(kind) ? figureReach : w / 2 + 1);
  }

  const span = new Extent(Math.min(sender.x, receiver.x), Math.max(sender.x, receiver.x));
  let number = '';
  const badge = rows.plan.badges.get(message);
  if (badge && !line.atEnd) {
    const middle = end - (joinsReceiver ? direction * (badge.width / 2 + 2) : 0);
    number = drawBadge(badge, middle, y, smallSize);
    end = middle - (direction * badge.width) / 2;
  } else if (badge) {
    const middle = start + (joinsSender ? direction * (badge.width / 2 + 2) : 0);
    number = drawBadge(badge, middle, y, smallSize);
    start = middle + (direction * badge.width) / 2;
  }

  const inset = direction * headInset(line);
  const d = path`M${start + (line.atStart ? inset : 0)},${y}H${end - (line.atEnd ? inset : 0)}`;
  const way = {
    d,
    sx: start,
    sy: y,
    sdx: -direction,
    sdy: 0,
    ex: end,
    ey: y,
    edx: direction,
    edy: 0,
  };
  const dots = [joinsSender && sender.x, joinsReceiver && receiver.x] as const;
  addEdge(rows, message, index, way, dots, number, rows.ground.inkBeneath(span));

  const x = labelPlace(start, end, label.width, rows.settings, messagePadding);
  addLabel(rows, index, label, x, y - 4 - label.height / 2);
  rows.y = isCreating ? Math.max(y, receiver.lifeStart - 6) : y;
  return y;
}

/** Draws a message to the sender itself and returns where its loop ends. */
export function drawLoop(
  rows: MessageRows,
  message: SequenceMessage,
  lane: Lane,
  label: LabelLayout,
  index: number,
  activating: number,
): number {
  const { line, joinsSender, joinsReceiver } = message;
  const { messageGap, smallSize } = rows.plan.sizes;
  const badge = rows.plan.badges.get(message);
  // The message above may have its number right over this one's.
  const gap = Math.max(messageGap, badge ? badgeHeight + 2 : 0);
  const top = rows.y + gap + Math.max(0, (label.height - loopHeight) / 2);
  const bottom = top + loopHeight;
  let start = joinsSender ? lane.x + dotRadius : edgeOf(lane, 1);
  let end = joinsReceiver ? lane.x + dotRadius : edgeOf(lane, 1, activating);
  const half = (badge?.width ?? 0) / 2;
  const far = Math.max(start, end) + loopReach + half;

  let number = '';
  if (badge && !line.atEnd) {
    number = drawBadge(badge, end, bottom, smallSize);
    end += half;
  } else if (badge) {
    number = drawBadge(badge, start, top, smallSize);
    start += half;
  }

  const inset = headInset(line);
  const from = start + (line.atStart ? inset : 0);
  const to = end + (line.atEnd ? inset : 0);
  const arc = (x: number, y: number) => path`A${loopCorner},${loopCorner} 0 0 1 ${x},${y}`;
  const d = rows.settings.rightAngles
    ? path`M${from},${top}H${far}V${bottom}H${to}`
    : path`M${from},${top}H${far - loopCorner}` +
      arc(far, top + loopCorner) +
      path`V${bottom - loopCorner}` +
      arc(far - loopCorner, bottom) +
      path`H${to}`;
  const way = { d, sx: start, sy: top, sdx: -1, sdy: 0, ex: end, ey: bottom, edx: -1, edy: 0 };
  const dots = [joinsSender && lane.x, joinsReceiver && lane.x] as const;
  addEdge(rows, message, index, way, dots, number, rows.ground.inkBeneath(new Extent(lane.x, far)));

  const middle = (top + bottom) / 2;
  const x = far + loopLabelGap + label.width / 2;
  addLabel(rows, index, label, x, middle);
  rows.extent.widen({ left: lane.x, right: far });
  rows.y = Math.max(bottom, middle + label.height / 2);
  return bottom;
}

/**
 * Adds the line of a message with its heads. `dots` tells where it is joined to the lifelines of its sender and receiver, `ink`
 * what reads on all that lies under it.
 */
function addEdge(
  { layers, ground }: MessageRows,
  { line }: SequenceMessage,
  index: number,
  way: MarkedPath,
  dots: readonly [atStart: number | false, atEnd: number | false],
  number: string,
  ink: string | undefined,
): void {
  const { sx, sy, sdx, ex, ey, edx } = way;
  const dash = line.isDotted ? '4 4' : undefined;
  const { casing, edge } = drawEdgeOnGround(
    { classes: ' dravik-message', id: `i${index}`, path: way, ink, dash },
    (colour, outline) =>
      (dots[0] === false ? '' : drawDot(dots[0], sy, colour)) +
      (line.atStart ? drawMessageHead(line.head, sx, sy, sdx, true, colour, outline) : ''),
    (colour, outline) =>
      (dots[1] === false ? '' : drawDot(dots[1], ey, colour)) +
      (line.atEnd ? drawMessageHead(line.head, ex, ey, edx, false, colour, outline) : ''),
    ink ? [] : ground.filledBoxes,
  );
  layers.casings += casing;
  layers.edges += edge + number;
}

function addLabel(
  rows: MessageRows,
  index: number,
  label: LabelLayout,
  x: number,
  y: number,
): void {
  if (label.height === 0) return;
  rows.extent.widen({ left: x, right: x }, label.width / 2);
  const drawn = rows.ground.drawLabel(label, x, y);
  rows.layers.labels += `<g class="dravik-edge-label" data-id="i${index}">${drawn}</g>`;
}

/** Where the middle of a message's label stands above its line. */
function labelPlace(
  start: number,
  end: number,
  width: number,
  { messageAlign }: SequenceSettings,
  padding: number,
): number {
  if (messageAlign === 'left') return Math.min(start, end) + padding + width / 2;
  if (messageAlign === 'right') return Math.max(start, end) - padding - width / 2;
  return (start + end) / 2;
}
