import { escapeSourceText } from '../../engine/svg-text';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { circle, shapePath } from '../../kit/shapes/shape-geometry';
import type { MapCanvas } from './canvas';
import type { Accelerator, WardleyMap } from './model';
import { drawOnPlate } from './nodes';
import type { FreeSpots } from './spots';

const listPad = 10;
const listPadTop = 7;
const leastList = 80;
const mostList = 320;
const mostNote = 360;
const leastNumber = 10;

const arrow = { length: 60, half: 15, head: 20, wing: 8 };
const acceleratorWrap = 160;

/** The numbers of annotations at their places, and the list that explains them; it begins at `below` unless it has a place. */
export function drawAnnotations(
  { annotations, annotationsBox }: WardleyMap,
  below: number,
  canvas: MapCanvas,
  spots: FreeSpots,
): string {
  const { width, height, bounds, fonts } = canvas;
  const { labelSize, smallSize, icons } = fonts;
  const numbers = annotations.map((annotation) => {
    const { number } = annotation;
    const { x, y } = canvas.pointAt(annotation);
    const label = canvas.layout(String(number), smallSize, undefined, true);
    const radius = Math.max(leastNumber, label.width / 2 + 4);
    const box = { x, y, w: 2 * radius, h: 2 * radius };
    spots.addBox(box);
    bounds.add(box);
    const attrs = ` font-size="${smallSize}" font-weight="var(--_hw)"`;
    return (
      `<g class="dravik-wardley-annotation" data-id="${number}">` +
      circle(radius, ' fill="var(--_bg)" stroke="var(--_l)"', x, y) +
      `${drawLabel(label, x, y, attrs, icons)}</g>`
    );
  });
  const listWidth = canvas.shrunk ? Math.max(leastList, width - 2 * listPad) : mostList;
  const entries = annotations
    .filter(({ text }) => text)
    .toSorted((one, other) => one.number - other.number)
    .map(({ number, text }) => canvas.layout(`${number}. ${text}`, undefined, listWidth));
  if (entries.length === 0) return numbers.join('');

  const w = entries.reduce((most, entry) => Math.max(most, entry.width), 0) + 2 * listPad;
  const h = entries.reduce((sum, entry) => sum + entry.height, 0) + 2 * listPadTop;
  const boxAt = (x: number, y: number) => ({ x: x + w / 2, y: y + h / 2, w, h });
  const place = annotationsBox && canvas.pointAt(annotationsBox);
  const wanted =
    place &&
    boxAt(Math.max(0, Math.min(place.x, width - w)), Math.max(0, Math.min(place.y, height - h)));
  // On a smaller canvas it may cover what it explains.
  const box = wanted && !spots.isOccupied(wanted) ? wanted : boxAt(0, below);
  const [left, top] = [box.x - w / 2, box.y - h / 2];
  spots.addBox(box);
  bounds.add(box);
  let y = top + listPadTop;
  let texts = '';
  for (const entry of entries) {
    texts += drawLeftLabel(entry, left + listPad, y, ` font-size="${labelSize}"`, icons);
    y += entry.height;
  }
  const paint = withRoundedCorners(' fill="var(--_bg)" stroke="var(--_b)"');
  return (
    `${numbers.join('')}<g class="dravik-wardley-annotations dravik-card">` +
    `${drawBox(left, top, w, h, paint)}${texts}</g>`
  );
}

export function drawNotes({ notes }: WardleyMap, canvas: MapCanvas, spots: FreeSpots): string {
  const { labelSize } = canvas.fonts;
  const drawn = notes.map((note) => {
    const { x, y } = canvas.pointAt(note);
    const wrap = Math.min(mostNote, canvas.width * 0.6);
    const label = canvas.layout(note.text, undefined, wrap, true);
    const { width: w, height: h, lineHeight } = label;
    const top = y - lineHeight / 2 - 0.35 * labelSize;
    const spot = spots.take([{ x: x + w / 2, y: top + h / 2, w, h }]);
    return `<g class="dravik-wardley-note">${drawOnPlate(label, spot, true, canvas, spots)}</g>`;
  });
  return drawn.join('');
}

/** Block arrows: to the right for what speeds up, to the left for what slows down. */
export function drawAccelerator(
  accelerator: Accelerator,
  canvas: MapCanvas,
  spots: FreeSpots,
): string {
  const { name, isBrake } = accelerator;
  const { smallSize } = canvas.fonts;
  const { x, y } = canvas.pointAt(accelerator);
  const { length, half, head, wing } = arrow;
  const [tail, tip] = isBrake ? [x + length, x] : [x, x + length];
  const neck = isBrake ? x + head : x + length - head;
  const outline =
    path`M${tail},${y - half}H${neck}V${y - half - wing}L${tip},${y}` +
    path`L${neck},${y + half + wing}V${y + half}H${tail}Z`;
  const label = canvas.layout(name, smallSize + 1, acceleratorWrap, true);
  const middle = { x: x + length / 2, y: y + half + wing + 4 + label.height / 2 };
  const arrowBox = { x: middle.x, y, w: length, h: 2 * (half + wing) };
  const spot = { ...middle, w: label.width, h: label.height };
  for (const box of [arrowBox, spot]) {
    spots.addBox(box);
    canvas.bounds.add(box);
  }
  return (
    `<g class="dravik-wardley-${isBrake ? 'deaccelerator' : 'accelerator'}" data-id="${escapeSourceText(name)}">` +
    shapePath(outline, ' fill="var(--_s)" stroke="var(--_l)" stroke-linejoin="round"') +
    `${drawOnPlate(label, spot, true, canvas, spots)}</g>`
  );
}
