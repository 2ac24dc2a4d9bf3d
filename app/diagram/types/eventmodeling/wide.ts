import { escapeSourceText } from '../../engine/svg-text';
import { drawBox } from '../../kit/drawing/box-drawing';
import { frameDrawing, type DrawingFrame } from '../../kit/drawing/drawing-frame';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import type { EmBox, EmLane, EventModelDiagram } from './model';
import {
  drawCard,
  drawData,
  drawEmBox,
  drawRelation,
  layoutCards,
  relationLayer,
  sizeAttr,
} from './parts';
import { RowRoutes, type RowBox } from './routes';
import { boldLabel, boxPadX, boxPadY, dataGap, layoutData, type EmSizes } from './sizes';

const leastBoxWidth = 96;
/** Between boxes of one lane. */
const boxGap = 16;
/** How much of a box may lie above or below the next one. */
const mostOverlap = 80;
const lanePad = 12;
const laneGap = 8;
const cardGap = 8;
const titleGap = 12;
const leastCardText = 480;

interface StoryBox extends RowBox {
  readonly box: EmBox;
  readonly name: LabelLayout;
  readonly data: LabelLayout;
}

interface LaneRow {
  readonly lane: EmLane;
  readonly label: LabelLayout;
  readonly top: number;
  readonly height: number;
}

export interface EmDrawing {
  readonly frame: DrawingFrame;
  readonly body: string;
}

/** The story from left to right, in a band for each lane. */
export function drawWide(model: EventModelDiagram, sizes: EmSizes): EmDrawing {
  const { measurer, base, padding, laneSize, icons } = sizes;
  const labels = model.lanes.map(({ label }) => boldLabel(label, sizes, laneSize));
  const header = labels.reduce((most, { width }) => Math.max(most, width), 0) + 2 * lanePad;
  const boxes = placeBoxes(model, sizes, header);
  const rows = layOutRows(model.lanes, labels, boxes);
  const laneWidth = boxes.reduce((most, { x, w }) => Math.max(most, x + w / 2 + lanePad), 0);
  const lanesBottom = rows.reduce((_, { top, height }) => top + height, 0);
  for (const box of boxes) {
    const row = rows[box.row];
    if (row) box.y = row.top + row.height / 2;
  }

  const cards = layoutCards(
    model,
    sizes,
    laneSize,
    Math.max(leastCardText, laneWidth - 2 * boxPadX),
  );
  let bottom = rows.length > 0 ? lanesBottom + cardGap : 0;
  const cardTops = cards.map(({ h }) => {
    const top = bottom;
    bottom += h + cardGap;
    return top;
  });
  const height = Math.max(lanesBottom, cards.length > 0 ? bottom - cardGap : 0);
  const width = cards.reduce((most, { w }) => Math.max(most, w), laneWidth);
  const title = layoutTitle(model.title, measurer, base, unwrappedWidth);
  const frame = frameDrawing(title, titleGap, padding, width, height);

  const { dx, dy } = frame;
  for (const box of boxes) {
    box.x += dx;
    box.y += dy;
  }
  const lanes = rows.map(({ lane, label, top, height: laneHeight }) => {
    const attrs = ` class="dravik-cluster-label"${sizeAttr(laneSize)} font-weight="var(--_hw)" fill="var(--_m)"`;
    const labelTop = dy + top + (laneHeight - label.height) / 2;
    return (
      `<g class="dravik-cluster dravik-em-lane" data-id="${escapeSourceText(lane.label)}">` +
      drawBox(dx, dy + top, laneWidth, laneHeight, withRoundedCorners(' fill="var(--_s)"')) +
      `${drawLeftLabel(label, dx + lanePad, labelTop, attrs, icons)}</g>`
    );
  });
  const corridors = [0, ...rows.map(({ top, height: laneHeight }) => top + laneHeight)].map(
    (border, index) => dy + border + (index === 0 || index === rows.length ? 0 : laneGap / 2),
  );
  const routes = new RowRoutes(boxes, corridors);
  const places = new Map(boxes.map((box) => [box.box, box]));
  const relations = model.relations.map((relation) => {
    const source = places.get(relation.source);
    const target = places.get(relation.target);
    if (!source || !target || source === target) return '';
    return drawRelation(relation, routes.route(source, target));
  });
  const body =
    frame.title +
    lanes.join('') +
    relationLayer(relations.join('')) +
    boxes.map((box) => drawStoryBox(box, sizes)).join('') +
    cards.map((card, index) => drawCard(card, dx, dy + (cardTops[index] ?? 0))).join('');
  return { frame, body };
}

/** Each box begins before the last one ends, unless they share a lane: the story goes down like stairs. */
function placeBoxes(
  { boxes, lanes }: EventModelDiagram,
  sizes: EmSizes,
  header: number,
): readonly StoryBox[] {
  const ends = new Map<EmLane, number>();
  let previous = { left: header, width: 0, lane: lanes[0] };
  return boxes.map((box): StoryBox => {
    const name = boldLabel(box.name, sizes, sizes.nameSize);
    const data = layoutData(box.data, sizes);
    const w = Math.max(leastBoxWidth, Math.max(name.width, data.width) + 2 * boxPadX);
    const h = 2 * boxPadY + name.height + (data.height && data.height + dataGap);
    const { lane } = box;
    const afterLast = (ends.get(lane) ?? -Infinity) + boxGap;
    const step = Math.max(previous.width / 2, previous.width - mostOverlap);
    const left =
      lane === previous.lane && ends.size > 0
        ? afterLast
        : Math.max(previous.left + step, afterLast);
    ends.set(lane, left + w);
    previous = { left, width: w, lane };
    return { box, name, data, row: lanes.indexOf(lane), x: left + w / 2, y: 0, w, h };
  });
}

function layOutRows(
  lanes: readonly EmLane[],
  labels: readonly LabelLayout[],
  boxes: readonly StoryBox[],
): readonly LaneRow[] {
  const heights = lanes.map(() => 0);
  for (const { row, h } of boxes) heights[row] = Math.max(heights[row] ?? 0, h);
  let top = 0;
  return lanes.flatMap((lane, index) => {
    const label = labels[index];
    if (!label) return [];
    const height = (heights[index] ?? 0) + 2 * lanePad;
    const row = { lane, label, top, height };
    top += height + laneGap;
    return [row];
  });
}

function drawStoryBox({ box, name, data, x, y, w, h }: StoryBox, sizes: EmSizes): string {
  const [left, top] = [x - w / 2, y - h / 2];
  const attrs = ` class="dravik-label"${sizeAttr(sizes.nameSize)} font-weight="var(--_hw)"`;
  const content =
    drawLabel(name, x, top + boxPadY + name.height / 2, attrs, sizes.icons) +
    drawData(data, left + boxPadX, top + boxPadY + name.height + dataGap);
  return drawEmBox(box, left, top, w, h, content);
}
