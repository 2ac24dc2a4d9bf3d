import type { LabelLayout } from './label-types';

/** Measured lines as a label, each of them `lineHeight` high. */
export function labelOfLines(
  lines: LabelLayout['lines'],
  size: number,
  lineHeight: number,
): LabelLayout {
  const widths = lines.map((line) => line.reduce((sum, run) => sum + run.width, 0));
  const width = widths.reduce((widest, lineWidth) => Math.max(widest, lineWidth), 0);
  return { lines, widths, width, height: lines.length * lineHeight, size, lineHeight };
}

/** Makes room for formulas that are taller than a line of text. */
export function fitMathLineHeights(layout: LabelLayout): LabelLayout {
  const { lines, lineHeight, size } = layout;
  const heights = lines.map((line) =>
    Math.max(lineHeight, ...line.map(({ math }) => (math ? Math.ceil(math.height + size / 4) : 0))),
  );
  if (heights.some((height) => height > lineHeight)) {
    return { ...layout, heights, height: heights.reduce((sum, height) => sum + height, 0) };
  }
  if (!layout.heights) return layout;
  const { heights: _, ...plain } = layout;
  return { ...plain, height: lines.length * lineHeight };
}

/** One line as a label of its own. */
export function labelLine(layout: LabelLayout, index: number): LabelLayout {
  const { lines, widths, size, lineHeight, heights } = layout;
  const width = widths[index] ?? 0;
  const height = heights?.[index] ?? lineHeight;
  const line = { lines: [lines[index] ?? []], widths: [width], width, height, size, lineHeight };
  return height === lineHeight ? line : { ...line, heights: [height] };
}

/** How far the middle of a line lies below the top of the label. */
export function lineMidY({ lineHeight, heights }: LabelLayout, index: number): number {
  if (!heights) return (index + 0.5) * lineHeight;
  const above = heights.slice(0, index).reduce((sum, height) => sum + height, 0);
  return above + (heights[index] ?? lineHeight) / 2;
}
