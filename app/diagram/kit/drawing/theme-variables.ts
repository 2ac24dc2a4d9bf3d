// The drawings name their colours by short variables, which the drawing's root fills from those of the page:
// --_bg background, --_fg text, --_m muted text, --_l lines, --_s nodes, --_a groups, --_b borders, --_c accent,
// --_r corner radius, --_tw, --_hw and --_w the weights of titles, headings and bold text, --_fm the monospace font.

export const monoFontVar = 'var(--_fm)';
export const criticalColor = 'var(--dravik-critical,#e45756)';

const seriesDefaults = [
  '#4c78a8',
  '#f58518',
  '#54a24b',
  '#e45756',
  '#72b7b2',
  '#eeca3b',
  '#b279a2',
  '#9d755d',
];

/** The colour of the series with that index; they repeat after eight. */
export function seriesColor(index: number): string {
  const count = seriesDefaults.length;
  const slot = ((index % count) + count) % count;
  return `var(--dravik-series-${slot + 1},${seriesDefaults[slot]})`;
}
