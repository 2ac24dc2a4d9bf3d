import type { TextMeasurer } from '../../engine/text-style';
import { fitMathLineHeights, labelOfLines } from './label-lines';
import { isText, type LabelLayout, type LabelRun } from './label-types';

/** Breaks the lines that are still wider than `maxWidth` between any two characters. */
export function rewrapByChars(
  layout: LabelLayout,
  measurer: TextMeasurer,
  maxWidth: number,
): LabelLayout {
  if (layout.width <= maxWidth) return layout;
  const lines = layout.lines.flatMap((line, index) =>
    (layout.widths[index] ?? 0) > maxWidth
      ? breakLine(line, measurer, layout.size, maxWidth)
      : [line],
  );
  return fitMathLineHeights(labelOfLines(lines, layout.size, layout.lineHeight));
}

function breakLine(
  runs: readonly LabelRun[],
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
): readonly (readonly LabelRun[])[] {
  const lines: LabelRun[][] = [];
  let line: LabelRun[] = [];
  let width = 0;
  const startLine = () => {
    lines.push(line);
    line = [];
    width = 0;
  };

  for (const run of runs) {
    if (!isText(run)) {
      if (line.length > 0 && width + run.width > maxWidth) startLine();
      line.push(run);
      width += run.width;
      continue;
    }
    const widthOf = (text: string) => measurer.width(text, size, run.style);
    for (const character of run.text) {
      const last = line.at(-1);
      const joined = last && isText(last) && last.style === run.style ? last : undefined;
      const text = (joined?.text ?? '') + character;
      const grown = widthOf(text);
      const added = grown - (joined?.width ?? 0);
      if (line.length > 0 && width + added > maxWidth) {
        startLine();
        line.push({ ...run, text: character, width: widthOf(character) });
        width = widthOf(character);
      } else {
        if (joined) line.pop();
        line.push({ ...run, text, width: grown });
        width += added;
      }
    }
  }
  if (line.length > 0) lines.push(line);
  return lines;
}
