import { decodeEntities } from '../../engine/entities';
import { iconMarkup, mathEnabled, renderMath } from '../../engine/render-hooks';
import type { StyleBits, TextMeasurer } from '../../engine/text-style';
import type { MathDrawing } from '../../engine/type-module';
import { fitMathLineHeights, labelOfLines } from './label-lines';
import { LabelMarkup } from './label-markup';
import { emptyLabel, isText, type LabelLayout, type LabelRun } from './label-types';
import { canBreak, wrapRuns } from './label-wrapping';

const oneLinePitch = 1.5;
const severalLinesPitch = 1.3;
const iconWidth = 1.25;

/** Formulas travel through the markup as characters of the private-use area. */
const firstPlaceholder = 0xe000;
const placeholders = /[\ue000-\uf8ff]/;
const aroundPlaceholders = /([\ue000-\uf8ff])/;
const placeholderCount = 6400;

const formulas = /\$\$(.+?)\$\$/g;
/** What breaks a line of a label: a tag, a written escape, or a line feed. */
export const lineBreaks = /<\/?[bB][rR]\s*\/?>|\\n|\n/;
/** A label without any of these is plain text. */
const markupSigns = /[<\\\n*_&\ufb02]|fa[bklrs]?:fa-/;
const icons = /fa[bklrs]?:fa-[\w-]+/g;

interface Formula {
  readonly tex: string;
  readonly drawing: MathDrawing | undefined;
}

/**
 * Breaks a label of the source into measured lines. It may hold line breaks, tags, entities, icons, formulas and, when
 * `markdown` is set, emphasis. `styleBits` is the style of the whole label.
 */
export function layoutLabel(
  text: string | undefined,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  styleBits: StyleBits = 0,
): LabelLayout {
  if (!text) return emptyLabel;
  if (text.includes('$$') && mathEnabled() && !placeholders.test(text)) {
    const taken: Formula[] = [];
    const source = text.replace(formulas, (formula, tex: string) => {
      if (taken.length === placeholderCount) return formula;
      taken.push({ tex, drawing: renderMath(decodeEntities(tex), size) });
      return String.fromCharCode(firstPlaceholder + taken.length - 1);
    });
    if (taken.length > 0) {
      const lines = richLines(source, markdown, measurer, size, maxWidth, styleBits, taken);
      return fitMathLineHeights(labelOf(lines, size));
    }
  }
  if (markupSigns.test(text)) {
    return labelOf(richLines(text, markdown, measurer, size, maxWidth, styleBits), size);
  }

  const plain = text.trim();
  const run = { text: plain, style: styleBits, width: measurer.width(plain, size, styleBits) };
  const isWrapped = run.width > maxWidth && canBreak(plain);
  return labelOf(isWrapped ? wrapRuns([run], measurer, size, maxWidth) : [[run]], size);
}

function labelOf(lines: LabelLayout['lines'], size: number): LabelLayout {
  const pitch = lines.length > 1 ? severalLinesPitch : oneLinePitch;
  return labelOfLines(lines, size, Math.round(size * pitch));
}

function richLines(
  text: string,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  styleBits: StyleBits,
  math: readonly Formula[] = [],
): readonly (readonly LabelRun[])[] {
  const source = markdown ? dedent(text.replace(/\r\n?/g, '\n')) : text;
  const markup = new LabelMarkup(styleBits, markdown);
  return source
    .trim()
    .split(lineBreaks)
    .flatMap((line) => {
      const runs: LabelRun[] = [];
      for (const part of markup.readLine(line.trim())) addRuns(runs, part.text, part.style, math);
      const measured = runs.map((run) => ({ ...run, width: runWidth(run, measurer, size) }));
      const width = measured.reduce((sum, run) => sum + run.width, 0);
      return width > maxWidth ? wrapRuns(measured, measurer, size, maxWidth) : [measured];
    });
}

const runWidth = (run: LabelRun, measurer: TextMeasurer, size: number) =>
  isText(run) ? measurer.width(run.text, size, run.style) : (run.math?.width ?? size * iconWidth);

/** Takes away the indentation that all lines share. */
function dedent(text: string): string {
  const lines = text.split('\n');
  const indents = lines
    .filter((line) => line.trim())
    .map((line) => line.length - line.trimStart().length);
  const shared = indents.reduce((least, indent) => Math.min(least, indent), Infinity);
  if (shared === 0 || shared === Infinity) return text;
  return lines
    .map((line) => line.slice(Math.min(shared, line.length - line.trimStart().length)))
    .join('\n');
}

/** Adds a text of one style, with its icons. */
function addRuns(runs: LabelRun[], text: string, style: StyleBits, math: readonly Formula[]): void {
  let at = 0;
  for (const { 0: icon, index } of text.matchAll(icons)) {
    addText(runs, text.slice(at, index), style, math);
    at = index + icon.length;
    if (iconMarkup(icon)) {
      runs.push({ text: '', style, width: 0, icon });
    } else if (at < text.length) {
      // An icon that nobody can draw goes, and one of the two blanks around it.
      if (text.charAt(at) === ' ') at++;
    } else {
      const last = runs.at(-1);
      if (last && isText(last)) runs.splice(-1, 1, { ...last, text: last.text.trimEnd() });
    }
  }
  addText(runs, text.slice(at), style, math);
}

function addText(runs: LabelRun[], text: string, style: StyleBits, math: readonly Formula[]): void {
  if (math.length === 0) {
    joinText(runs, text, style);
    return;
  }
  for (const part of text.split(aroundPlaceholders)) {
    const formula = math[part.charCodeAt(0) - firstPlaceholder];
    if (formula?.drawing) runs.push({ text: '', style, width: 0, math: formula.drawing });
    else joinText(runs, formula ? `$$${formula.tex}$$` : part, style);
  }
}

function joinText(runs: LabelRun[], source: string, style: StyleBits): void {
  if (!source) return;
  const text = decodeEntities(source);
  const last = runs.at(-1);
  if (last && isText(last) && last.style === style) {
    runs.splice(-1, 1, { ...last, text: last.text + text });
  } else {
    runs.push({ text, style, width: 0 });
  }
}
