/** The styles of a run of text, combined with `|`. */
export const StyleBits = {
  bold: 1,
  italic: 2,
  monospace: 4,
  subscript: 8,
  superscript: 16,
  underline: 32,
} as const;
export type StyleBits = number;

/** Answers how wide a text is drawn, in px. */
export interface TextMeasurer {
  width(text: string, size: number, style: StyleBits): number;
}
