import type { DataMap, DataValue } from './config';
import {
  checkDepth,
  keyText,
  readFlow,
  stripComment,
  typedScalar,
  UnfinishedFlow,
} from './yaml-values';

/** The lines of a text and the one that is read next. */
interface LineReader {
  readonly lines: string[];
  at: number;
}

const mappingKeyStart = /^[^\s#:,[\]{}&*!|>'"%@`]/;
const blockScalarHeader = /^([|>])([-+0-9]*)[ \t]*(?:#.*)?$/;

/**
 * Reads the subset of YAML that diagrams use: blocks, flow collections, quoted and block scalars. There are no
 * anchors, tags or further documents. Null for a text without content; failures begin "YAML: ".
 */
export function readYaml(text: string): DataValue {
  const source = text.replace(/\r\n?/g, '\n');
  const trimmed = source.trim();
  if (trimmed.startsWith('{') || trimmed.startsWith('[')) {
    const flow = readFlow(trimmed, 0, '', 0);
    if (!stripCommentLines(trimmed.slice(flow.next))) return flow.value;
  }
  const reader: LineReader = { lines: source.split('\n'), at: 0 };
  const value = readBlock(reader, 0, 0);
  const rest = nextLine(reader);
  if (rest !== undefined && rest.trim() !== '...') {
    throw new Error('YAML: end of the stream or a document separator is expected');
  }
  return value;
}

const stripCommentLines = (text: string) => text.split('\n').map(stripComment).join('').trim();

/** The next line with content; the reader then stands on it. */
function nextLine(reader: LineReader): string | undefined {
  for (; reader.at < reader.lines.length; reader.at++) {
    const line = reader.lines[reader.at] ?? '';
    const content = line.trim();
    if (content && !content.startsWith('#') && content !== '---') return line;
  }
  return undefined;
}

const leadingSpaces = (line: string) => line.length - line.replace(/^ +/, '').length;

function indentOf(line: string): number {
  const indent = leadingSpaces(line);
  if (line[indent] === '\t') throw new Error('YAML: tabs are not allowed for indentation');
  return indent;
}

const isListItem = (content: string) => content === '-' || content.startsWith('- ');

const endsDocument = (line: string) => line.startsWith('...') && line.trim() === '...';

/** The key that a line opens a mapping entry with, and what follows its colon. */
function mappingEntry(
  content: string,
): { readonly key: string; readonly rest: string } | undefined {
  const quoted = /^(?:"(?:[^"\\]|\\.)*"|'(?:[^']|'')*')/.exec(content)?.[0];
  let colon: number;
  if (quoted !== undefined) {
    colon = quoted.length + (/^[ \t]*/.exec(content.slice(quoted.length))?.[0].length ?? 0);
    if (content[colon] !== ':') return undefined;
  } else {
    if (!mappingKeyStart.test(content) || /^-(?:[\s:#]|$)/.test(content)) return undefined;
    colon = content.indexOf(':');
    if (colon < 0 || content.slice(0, colon).includes('#')) return undefined;
  }
  const rest = content.slice(colon + 1);
  return /^\S/.test(rest)
    ? undefined
    : { key: content.slice(0, colon).trimEnd(), rest: rest.trim() };
}

function readBlock(reader: LineReader, leastIndent: number, depth: number): DataValue {
  checkDepth(depth);
  const line = nextLine(reader);
  if (line === undefined) return null;
  const indent = indentOf(line);
  if (indent < leastIndent) return null;
  const content = line.slice(indent);
  if (isListItem(content)) return readList(reader, indent, depth);
  if (mappingEntry(content)) return readMapping(reader, indent, depth);
  reader.at++;
  return readValue(reader, content, indent - 1);
}

function readList(reader: LineReader, indent: number, depth: number): readonly DataValue[] {
  const items: DataValue[] = [];
  for (let line = nextLine(reader); line !== undefined; line = nextLine(reader)) {
    if (indentOf(line) !== indent || !isListItem(line.slice(indent))) break;
    const afterDash = line.slice(indent + 1);
    const item = afterDash.trimStart();
    if (!stripComment(item).trim()) {
      reader.at++;
      items.push(readBlock(reader, indent + 1, depth + 1));
    } else if (mappingEntry(item)) {
      // The entry on the dash's line is the mapping's first: it stands in its own column.
      const column = line.length - item.length;
      reader.lines[reader.at] = ' '.repeat(column) + item;
      items.push(readBlock(reader, column, depth + 1));
    } else {
      reader.at++;
      items.push(readValue(reader, item, indent));
    }
  }
  return items;
}

function readMapping(reader: LineReader, indent: number, depth: number): DataMap {
  const entries = new Map<string, DataValue>();
  for (let line = nextLine(reader); line !== undefined; line = nextLine(reader)) {
    const lineIndent = indentOf(line);
    if (lineIndent < indent || endsDocument(line)) break;
    if (lineIndent > indent) throw new Error('YAML: bad indentation of a mapping entry');
    const entry = mappingEntry(line.slice(indent));
    if (!entry) throw new Error('YAML: can not read a block mapping entry');
    reader.at++;
    entries.set(
      keyText(entry.key),
      stripComment(entry.rest).trim()
        ? readValue(reader, entry.rest, indent)
        : readNested(reader, indent, depth),
    );
  }
  return entries;
}

/** What stands on the lines under a key: a deeper block, or a list that may stand in the key's own column. */
function readNested(reader: LineReader, indent: number, depth: number): DataValue {
  const line = nextLine(reader);
  if (line === undefined) return null;
  const isList = indentOf(line) === indent && isListItem(line.slice(indent));
  return readBlock(reader, isList ? indent : indent + 1, depth + 1);
}

/** A value that begins in `text`; the reader stands on the line after it. */
function readValue(reader: LineReader, text: string, parentIndent: number): DataValue {
  const [, style, marks = ''] = blockScalarHeader.exec(text) ?? [];
  if (style) return readBlockScalar(reader, style === '>', marks, parentIndent);
  if (/^[{["']/.test(text)) return readFlowLines(reader, text);

  let value = stripComment(text).trim();
  let lineFeeds = '';
  for (let at = reader.at; at < reader.lines.length; at++) {
    const line = reader.lines[at] ?? '';
    if (!line.trim()) {
      lineFeeds += '\n';
      continue;
    }
    if (indentOf(line) <= parentIndent || endsDocument(line)) break;
    const more = stripComment(line).trim();
    if (more) value += (lineFeeds || ' ') + more;
    lineFeeds = '';
    reader.at = at + 1;
  }
  return typedScalar(value);
}

/** A flow collection or quoted text, with as many of the following lines as it needs. */
function readFlowLines(reader: LineReader, text: string): DataValue {
  let source = text;
  let taken = 0;
  for (let more = 1; ; more *= 2) {
    try {
      const { value, next } = readFlow(source, 0, '', 0);
      const lineEnd = source.indexOf('\n', next);
      if (stripComment(source.slice(next, lineEnd < 0 ? undefined : lineEnd)).trim()) {
        throw new Error('YAML: unexpected content after a value');
      }
      reader.at += source.slice(0, next).split('\n').length - 1;
      return value;
    } catch (error) {
      const lines = reader.lines.slice(reader.at + taken, reader.at + taken + more);
      if (!(error instanceof UnfinishedFlow) || lines.length === 0) throw error;
      source += `\n${lines.join('\n')}`;
      taken += lines.length;
    }
  }
}

function readBlockScalar(
  reader: LineReader,
  folds: boolean,
  marks: string,
  parentIndent: number,
): string {
  const lines: string[] = [];
  const digit = /[1-9]/.exec(marks)?.[0];
  let indent = digit === undefined ? undefined : parentIndent + Number(digit);
  for (; reader.at < reader.lines.length; reader.at++) {
    const line = reader.lines[reader.at] ?? '';
    if (line.trim()) {
      const lineIndent = leadingSpaces(line);
      if (indent === undefined && lineIndent > parentIndent) indent = lineIndent;
      if (indent === undefined || lineIndent < indent) break;
      lines.push(line.slice(indent));
    } else {
      lines.push('');
    }
  }
  const written = lines.findLastIndex((line) => line !== '') + 1;
  const emptyLines = '\n'.repeat(lines.length - written);
  const text = folds ? foldBlock(lines.slice(0, written)) : lines.slice(0, written).join('\n');
  if (written === 0) return marks.includes('+') ? emptyLines : '';
  if (marks.includes('-')) return text;
  return `${text}\n${marks.includes('+') ? emptyLines : ''}`;
}

/** Lines of one paragraph become one; empty lines and lines that begin with a blank keep their breaks. */
const foldBlock = (lines: readonly string[]) =>
  lines.reduce((text, line, index) => {
    if (line === '') return `${text}\n`;
    const before = lines[index - 1];
    if (!before) return text + line;
    return text + (/^[ \t]/.test(line) || /^[ \t]/.test(before) ? '\n' : ' ') + line;
  }, '');
