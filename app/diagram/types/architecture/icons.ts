import type { TextMeasurer } from '../../engine/text-style';
import type { IconHook } from '../../engine/type-module';
import { labelOfLines } from '../../kit/drawing/label-lines';
import { isText, type LabelLayout, type LabelRun } from '../../kit/drawing/label-types';
import { fittingCount } from '../../kit/drawing/plain-wrapping';

const pictures: ReadonlyMap<string, string> = new Map([
  ['database', 'M4 6a8 3 0 1 0 16 0a8 3 0 1 0-16 0M4 6v12a8 3 0 0 0 16 0V6M4 12a8 3 0 0 0 16 0'],
  ['server', 'M3 4h18v7H3zM3 13h18v7H3zM7 7.5h.01M7 16.5h.01M11 7.5h6M11 16.5h6'],
  ['disk', 'M5 3h14v18H5zM12 6.5a4 4 0 1 0 0 8a4 4 0 1 0 0-8M12 10.5h.01M8 18h3'],
  [
    'internet',
    'M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0M3 12h18M12 3a13 13 0 0 0 0 18M12 3a13 13 0 0 1 0 18',
  ],
  ['cloud', 'M7 18a4 4 0 0 1-.5-7.97A6 6 0 0 1 18 9.5a4.25 4.25 0 0 1-.5 8.5z'],
]);

/** The host's icons, and beside them those that every architecture diagram may use. */
export const withOwnIcons =
  (icons: IconHook | undefined): IconHook =>
  (name) => {
    const picture = pictures.get(name);
    const own = picture && `<path d="${picture}" stroke="var(--_fg)" stroke-width="1.5"/>`;
    return icons?.(name) ?? own;
  };

/** As much of a text as fits into a tile that is so wide and high, with "…" for the rest. */
export function cutToTile(
  label: LabelLayout,
  width: number,
  height: number,
  measurer: TextMeasurer,
): LabelLayout {
  const { lines, widths, size, lineHeight } = label;
  const count = Math.max(1, Math.floor(height / lineHeight));
  const kept = lines.slice(0, count).map((line, index) => {
    const isLast = index === count - 1 && lines.length > count;
    const isCut = isLast || (widths[index] ?? 0) > width;
    return isCut ? cutLine(line, width, size, measurer) : line;
  });
  return labelOfLines(kept, size, lineHeight);
}

function cutLine(
  line: readonly LabelRun[],
  width: number,
  size: number,
  measurer: TextMeasurer,
): readonly LabelRun[] {
  const runs = [...line];
  for (let run = runs.pop(); run; run = runs.pop()) {
    const { text, style } = run;
    const widthOf = (part: string) => measurer.width(`${part}…`, size, style);
    const room = width - runs.reduce((sum, before) => sum + before.width, 0);
    const characters = Array.from(text);
    const start = characters.slice(0, fittingCount(characters, 0, widthOf, room)).join('');
    if (!isText(run) || !start || widthOf(start) > room) continue;
    const cut = `${start.trimEnd()}…`;
    return [...runs, { text: cut, style, width: measurer.width(cut, size, style) }];
  }
  return [{ text: '…', style: 0, width: measurer.width('…', size, 0) }];
}
