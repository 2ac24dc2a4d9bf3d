import { escapeSourceText } from '../../engine/svg-text';
import { boxAttrs } from './box-drawing';
import { layer } from './drawing-frame';
import { drawLabel } from './label-drawing';
import type { LabelLayout } from './label-types';
import { seriesColor } from './theme-variables';

const leastRow = 26;
const rowGap = 5;
const swatch = 12;
const labelStart = 20;

interface LegendEntry {
  readonly name: string;
  readonly label: LabelLayout;
  /** Which series it explains; its place in the legend unless given. */
  readonly series?: number;
}

/** The names of series, one below the other. */
export interface Legend {
  readonly width: number;
  readonly height: number;
  readonly entries: readonly (LegendEntry & {
    /** The middle of its row, from the top of the legend. */
    readonly y: number;
    /** Where its row ends. */
    readonly bottom: number;
  })[];
}

export function layoutLegend(entries: readonly LegendEntry[]): Legend {
  let height = 0;
  const placed = entries.map((entry) => {
    const row = Math.max(leastRow, entry.label.height + rowGap);
    height += row;
    return { ...entry, y: height - row / 2, bottom: height };
  });
  const widths = entries.map(({ label }) => label.width + labelStart);
  return {
    width: widths.reduce((widest, width) => Math.max(widest, width), 0),
    height,
    entries: placed,
  };
}

/** A square of the series' colour; `attrs` are added to it. */
export const drawSwatch = (series: number, x: number, y: number, attrs = ''): string =>
  `<rect${boxAttrs(x, y - swatch / 2, swatch, swatch)} rx="2" fill="${seriesColor(series)}"${attrs}/>`;

/** Draws a legend from its left top corner on. `sample` draws what stands before a name, from `x` on around the height `y`. */
export const drawLegend = (
  { entries }: Legend,
  left: number,
  top: number,
  labelSize: number,
  sample: (series: number, x: number, y: number) => string = drawSwatch,
): string =>
  layer(
    'dravik-legend',
    entries
      .map(({ name, label, series, y }, index) => {
        const middle = top + y;
        const text = drawLabel(label, left + labelStart + label.width / 2, middle, '');
        return (
          `<g class="dravik-legend-item" data-id="${escapeSourceText(name)}">` +
          `${sample(series ?? index, left, middle)}${text}</g>`
        );
      })
      .join(''),
    ` font-size="${labelSize}"`,
  );
