import type { TextMeasurer } from '../../engine/text-style';
import { isText, type LabelRun } from './label-types';

const cjk = '\\u2e80-\\u9fff\\uf900-\\ufaff\\uff00-\\uff60';
/** Zero-width space and soft hyphen. */
const breakMarks = '\\u200b\\u00ad';
const softHyphen = '\u00ad';

/** These never end a line. */
const openers = '（［｛「『【〔〈《〘〖(\\[{';
/** These never begin one. */
const closers =
  '、。，．：；！？）］｝」』】〕〉》〙〗ー…‥・ゝゞぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮ,.:;!?)\\]}';

/** What stays together on a line: a CJK character or a word, each with its punctuation and the blanks around it. */
const segmentPattern = new RegExp(
  `\\s*(?:[${openers}]*[${cjk}][${closers}]*|[^\\s${cjk}${breakMarks}]+[${breakMarks}]*[${closers}]*|[${breakMarks}]+)\\s*` +
    `|\\s+`,
  'g',
);

export const canBreak = (text: string): boolean => breakable.test(text);
const breakable = new RegExp(`[ ${cjk}${breakMarks}]`);

/** Breaks runs into lines that fit `maxWidth`, where the text allows it. */
export function wrapRuns(
  runs: readonly LabelRun[],
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
): readonly (readonly LabelRun[])[] {
  const lines: LabelRun[][] = [];
  let line: LabelRun[] = [];
  let width = 0;

  const measured = (run: LabelRun, text: string): LabelRun => ({
    ...run,
    text,
    width: measurer.width(text, size, run.style),
  });

  const endLine = (insideWord: boolean) => {
    const last = line.at(-1);
    if (last && isText(last)) {
      let text = last.text.trimEnd();
      if (insideWord && text.endsWith(softHyphen)) text = `${text.slice(0, -1)}-`;
      if (text !== last.text) line.splice(-1, 1, measured(last, text));
    }
    lines.push(line);
    line = [];
    width = 0;
  };

  for (const [index, run] of runs.entries()) {
    if (!isText(run)) {
      if (width > 0 && width + run.width > maxWidth) endLine(false);
      line.push(run);
      width += run.width;
      continue;
    }
    const widthOf = (text: string) => measurer.width(text, size, run.style);
    for (const segment of segmentsOf(run.text, widthOf, index === runs.length - 1)) {
      let { text } = segment;
      if (width > 0 && !fits(segment, maxWidth - width, widthOf)) {
        const word = text.trimStart();
        endLine(word === text);
        text = word;
      }
      const last = line.at(-1);
      if (last && isText(last) && last.style === run.style) {
        const grown = last.text + text;
        // The whole run is measured again: letters may move closer together where segments meet.
        const joined =
          segment.width > 0 || text.trimEnd() !== text
            ? measured(last, grown)
            : { ...last, text: grown };
        width += joined.width - last.width;
        line.splice(-1, 1, joined);
      } else {
        const added = measured(run, text);
        width += added.width;
        line.push(added);
      }
    }
  }
  if (line.length > 0 || lines.length === 0) endLine(false);
  return lines;
}

interface Segment {
  readonly text: string;
  /** Without the blanks after it. */
  readonly width: number;
  /** The width up to the next place where a line may end without a hyphen. */
  readonly unbroken: number;
}

function segmentsOf(
  text: string,
  widthOf: (text: string) => number,
  isLastRun: boolean,
): readonly Segment[] {
  const segments: Segment[] = [];
  // The word may go on in the next run.
  let following = isLastRun ? 0 : Infinity;
  for (const segment of (text.match(segmentPattern) ?? []).toReversed()) {
    const width = widthOf(segment.trimEnd());
    const unbroken = segment.endsWith(softHyphen) ? width + following : width;
    segments.push({ text: segment, width, unbroken });
    following = unbroken;
  }
  return segments.reverse();
}

function fits({ text, width, unbroken }: Segment, room: number, widthOf: (text: string) => number) {
  if (!text.endsWith(softHyphen)) return width <= room;
  return unbroken <= room || widthOf(`${text.slice(0, -1)}-`) <= room;
}
