/** Fonts without Korean letters, and the one that goes with them. */
export const fontCompanions = [
  { family: 'Departure Mono', companion: 'Galmuri11', note: '픽셀 고정폭 · 한글은 갈무리11' },
] as const;

export type FontSlot = 'font' | 'scrollFont' | 'mono';

/** The CSS value for a chosen family: it, its companion, and the built-in fonts behind them. */
export function fontStack(family: string, slot: FontSlot): string {
  const companion = fontCompanions.find((pair) => pair.family === family)?.companion;
  const families = companion === undefined ? [family] : [family, companion];
  const base = slot === 'mono' ? 'var(--vk-mono-base)' : 'var(--vk-font-base)';
  return [...families.map(quoted), base].join(', ');
}

/** A family as a style sheet names it. */
export const quoted = (family: string): string => `"${family.replace(/["\\]/g, '')}"`;
