import { escapeEntities } from './body-escapes';
import { dataText, deepMerge, isDataMap, type DataValue, type DiagramConfig } from './config';
import { applyDirectives } from './directives';
import { DravikError } from './dravik-error';
import {
  mapOffsetBack,
  removeSpans,
  type Edit,
  type EditLayer,
  type ParseContext,
} from './positions';
import { readYaml } from './yaml-reader';

/** A source without what no grammar reads. */
interface ParsedSource {
  /** Without comment lines and leading white space. */
  readonly text: string;
  readonly withComments: string;
  /** The front matter's title. */
  readonly title: string | undefined;
  /** What front matter and directives set. */
  readonly config: DiagramConfig;
  /** The lines that the front matter took. */
  readonly lineOffset: number;
}

interface FrontMatter {
  readonly indent: string;
  readonly body: string;
  /** The length of the whole block, with the blank lines after it. */
  readonly length: number;
}

/** Reads and removes front matter, directives and comments. `layers` note what led to `withComments`. */
export function preprocessSource(source: string, layers?: EditLayer[]): ParsedSource {
  const written = quoteTagsSingly(normalizeLineEnds(source));
  const block = findFrontMatter(written);
  const matter = block && readFrontMatter(block);
  const body = block ? removeSpans(written, [[0, block.length, 0]], layers) : written;
  const { text: withComments, config } = applyDirectives(body, matter?.config ?? new Map(), layers);
  return {
    text: removeComments(withComments),
    withComments,
    title: matter?.title,
    config,
    lineOffset: block ? written.slice(0, block.length).split('\n').length - 1 : 0,
  };
}

/** What a type's parser is given: the prepared text with its escapes protected, ending with a line feed. */
export const parserBody = ({ text, withComments }: ParsedSource, keepComments: boolean): string =>
  `${escapeEntities(trimLineEnds(keepComments ? withComments : text))}\n`;

/** Finds places of the parser's body in the source as the user sees it. Prepares it anew on the first question. */
export function makeSourceFinder(source: string, keepComments: boolean): ParseContext['find'] {
  let layers: EditLayer[] | undefined;
  const shown = `${normalizeLineEnds(source)}\n`;
  return (offset) => {
    if (!layers) {
      layers = [];
      const { withComments } = preprocessSource(source, layers);
      const text = keepComments ? withComments : removeComments(withComments, layers);
      escapeEntities(trimLineEnds(text, layers), layers);
    }
    return [shown, mapOffsetBack(layers, offset)];
  };
}

const normalizeLineEnds = (source: string) => source.replace(/\r\n?/g, '\n');

/** Grammars end a label at a double quote, so attributes inside it take single ones. */
function quoteTagsSingly(text: string): string {
  if (!text.includes('<')) return text;
  // Beyond the last ">" no tag can end, and looking for its end from every "<" would take long.
  const tagsEnd = text.lastIndexOf('>') + 1;
  const tags = text.slice(0, tagsEnd);
  return (
    tags.replace(/<\w+[^>]*>/g, (tag) => tag.replace(/="([^"]*)"/g, "='$1'")) + text.slice(tagsEnd)
  );
}

/** The block between two lines "---" at the very start; at least one line must stand between them. */
function findFrontMatter(text: string): FrontMatter | undefined {
  const opening = /^([^\S\n]*)---[^\S\n]*\n/.exec(text);
  if (!opening) return undefined;
  const [openingLine, indent = ''] = opening;
  const bodyStart = openingLine.length;
  const closing = `\n${indent}---`;
  for (let at = text.indexOf(closing, bodyStart); at >= 0; at = text.indexOf(closing, at + 1)) {
    const after = at + closing.length;
    const blanks = /^\s*\n/.exec(text.slice(after, endOfBlanks(text, after)));
    if (blanks) {
      const body = text.slice(bodyStart, at).replace(/^(?:[^\S\n]*\n)+/, '');
      return { indent, body, length: after + blanks[0].length };
    }
  }
  return undefined;
}

function endOfBlanks(text: string, start: number): number {
  const visible = /\S/g;
  visible.lastIndex = start;
  return visible.exec(text)?.index ?? text.length;
}

function readFrontMatter({ indent, body }: FrontMatter) {
  const lines = body.split('\n');
  const text = lines.map((line) => (line.startsWith(indent) ? line.slice(indent.length) : line));
  const matter = readMatter(text.join('\n'));
  if (!isDataMap(matter)) return undefined;

  const own = matter.get('config');
  const displayMode = matter.get('displayMode');
  const config = deepMerge(new Map(), isDataMap(own) ? own : new Map());
  return {
    title: setText(matter.get('title')),
    config: displayMode
      ? deepMerge(config, new Map([['gantt', new Map([['displayMode', dataText(displayMode)]])]]))
      : config,
  };
}

/** Null, false, 0 and the empty text set nothing. */
const setText = (value: DataValue | undefined) => (value && dataText(value)) || undefined;

function readMatter(text: string): DataValue {
  try {
    return readYaml(text);
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    throw new DravikError(`Front matter is not valid YAML. ${error.message}`);
  }
}

/** Takes away comment lines, with the blank lines above each, and the white space at the start. */
function removeComments(text: string, layers?: EditLayer[]): string {
  const comments = text.includes('%%') ? commentLines(text) : [];
  const kept = removeSpans(text, comments, layers);
  return removeSpans(kept, [[0, kept.length - kept.trimStart().length, 0]], layers);
}

/** Nobody sees the blanks at a line's end, but grammars would read them. */
function trimLineEnds(text: string, layers?: EditLayer[]): string {
  const spans: Edit[] = [];
  for (const { 0: blanks, index } of text.matchAll(/[^\S\n]+/g)) {
    const end = index + blanks.length;
    if (end === text.length || text.charAt(end) === '\n') spans.push([index, end, 0]);
  }
  return removeSpans(text, spans, layers);
}

function commentLines(text: string): EditLayer {
  const spans: Edit[] = [];
  let blankStart = 0;
  for (let start = 0; start < text.length;) {
    const lineFeed = text.indexOf('\n', start);
    const end = lineFeed < 0 ? text.length : lineFeed + 1;
    const line = text.slice(start, lineFeed < 0 ? undefined : lineFeed);
    const isComment = /^\s*%%[^{]/.test(line);
    if (isComment) spans.push([blankStart, end, 0]);
    if (isComment || line.trim()) blankStart = end;
    start = end;
  }
  return spans;
}
