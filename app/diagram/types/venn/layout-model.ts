import { measurerOf } from '../../engine/measuring';
import type { TextMeasurer } from '../../engine/text-style';
import type { RenderOptions } from '../../engine/type-module';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { emptyStyle, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { DrawingBounds } from '../../layout/drawing-bounds';
import type { Box } from '../../layout/records';
import { layoutVennCircles } from './circles';
import type { Circle } from './lens';
import type { VennModel } from './model';
import { regionKey, regionsOf, stylesOf, type Region } from './regions';

/** The radius of the largest circle, and how much larger it may become for its labels: in narrow places these break. */
const largestRadius = 100;
const mostGrowth = 1.6;
const mostNarrowGrowth = 1.2;
const labelAir = 4;
/** How wide a label may be, as a multiple of the room around its spot, and at least. */
const widthPerMargin = 1.8;
const narrowestLabel = 72;

const partingRounds = 10;
const mostPartedLabels = 300;

interface VennLayout {
  readonly circles: readonly Circle[];
  readonly regions: readonly PlacedRegion[];
  readonly bounds: DrawingBounds;
}

export interface PlacedRegion extends Region {
  readonly lines: readonly RegionLine[];
  /** What the lines take up together. */
  readonly block: Box;
}

/** The label of a region, or a text in it. */
interface RegionLine {
  /** Of a text. */
  readonly id?: string | undefined;
  readonly label: LabelLayout;
  readonly style: CompiledStyle;
}

interface WrittenLine {
  readonly id?: string | undefined;
  readonly text: string | undefined;
  readonly size: number;
  readonly style: CompiledStyle;
}

/** Places circles and labels in px; the largest circle has a radius of 100, or more where labels need it. */
export function layoutVenn(
  model: VennModel,
  options: RenderOptions,
  isNarrow: boolean,
): VennLayout {
  const { fontSize = 16 } = options;
  const measurer = measurerOf(options);
  const styles = stylesOf(model, fontSize);
  const circles = layoutVennCircles(model.subsets);
  const texts = textsByRegion(model, styles, Math.round(0.8125 * fontSize));
  const regions = regionsOf(model, circles, styles).map((region) => {
    const { key, label: text, sets, style } = region;
    const size = sets.length > 1 ? Math.round(0.875 * fontSize) : fontSize;
    const written: readonly WrittenLine[] = [{ text, size, style }, ...(texts.get(key) ?? [])];
    return { region, written, lines: layoutLines(written, measurer, unwrappedWidth) };
  });

  const largest = circles.reduce((most, { r }) => Math.max(most, r), 0);
  const usualScale = largest > 0 ? largestRadius / largest : 1;
  const limit = isNarrow ? mostNarrowGrowth : mostGrowth;
  const growth = regions.reduce((most, { region, lines }) => {
    const room = Math.hypot(widthOf(lines), heightOf(lines)) / 2 + labelAir;
    const { margin } = region.spot;
    return margin > 0 ? Math.max(most, Math.min(room / (margin * usualScale), limit)) : most;
  }, 1);
  const scale = usualScale * growth;

  const enlarge = ({ id, x, y, r }: Circle): Circle => ({
    id,
    x: x * scale,
    y: y * scale,
    r: r * scale,
  });
  const bounds = new DrawingBounds();
  if (circles.length === 0) bounds.add({ x: 0, y: 0, w: 0, h: 0 });
  for (const { x, y, r } of circles.map(enlarge)) bounds.add({ x, y, w: 2 * r, h: 2 * r });
  const placed = regions.map(({ region, written }): PlacedRegion => {
    const { x, y, margin } = region.spot;
    const maxWidth = Math.max(margin * scale * widthPerMargin, narrowestLabel);
    const lines = layoutLines(written, measurer, maxWidth);
    const block = { x: x * scale, y: y * scale, w: widthOf(lines), h: heightOf(lines) };
    return { ...region, circles: region.circles.map(enlarge), lines, block };
  });
  partBlocks(placed);
  for (const { block } of placed) bounds.add(block);
  return { circles: circles.map(enlarge), regions: placed, bounds };
}

/**
 * Sets apart, one above the other, what would stand at one place: the labels of a set inside another one and of their
 * union, or of overlaps that meet in the middle.
 */
function partBlocks(regions: readonly PlacedRegion[]): void {
  const labelled = regions.filter(({ lines }) => lines.length > 0);
  if (labelled.length > mostPartedLabels) return;
  for (let round = 0; round < partingRounds; round++) {
    for (const { block, isCrowded } of labelled) {
      if (!isCrowded) continue;
      for (const { block: other } of labelled) {
        const depth = (block.h + other.h) / 2 - Math.abs(block.y - other.y);
        const isBeside = Math.abs(block.x - other.x) >= (block.w + other.w) / 2;
        if (other === block || depth <= 0 || isBeside) continue;
        const side = block.y > other.y ? 1 : -1;
        block.y += (side * depth) / 2;
        other.y -= (side * depth) / 2;
      }
    }
  }
}

/** The texts that the author puts into a region, in the styles that go by their names. */
function textsByRegion(
  { textNodes }: VennModel,
  styles: ReadonlyMap<string, CompiledStyle>,
  size: number,
): ReadonlyMap<string, readonly WrittenLine[]> {
  const texts = new Map<string, readonly WrittenLine[]>();
  for (const { sets, id, label } of textNodes) {
    const key = regionKey(sets);
    const style = styles.get(regionKey([id])) ?? emptyStyle;
    const line = { id, text: label ?? id, size, style };
    texts.set(key, [...(texts.get(key) ?? []), line]);
  }
  return texts;
}

const layoutLines = (
  written: readonly WrittenLine[],
  measurer: TextMeasurer,
  maxWidth: number,
): readonly RegionLine[] =>
  written
    .map(({ id, text, size, style }) => ({
      id,
      style,
      label: layoutLabel(text, false, measurer, style.fontSize ?? size, maxWidth, style.bits),
    }))
    .filter(({ label }) => label.height > 0);

const widthOf = (lines: readonly RegionLine[]) =>
  lines.reduce((widest, { label }) => Math.max(widest, label.width), 0);

const heightOf = (lines: readonly RegionLine[]) =>
  lines.reduce((sum, { label }) => sum + label.height, 0);
