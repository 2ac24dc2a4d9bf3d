import type { DataMap, DataValue } from '../../engine/config';
import { isDataMap } from '../../engine/config';
import { DravikError } from '../../engine/dravik-error';
import { sourcePosition } from '../../engine/positions';
import { readDataText } from '../../kit/keeping/shape-data';
import type { ShapeDataText } from '../flowchart/records';

/** What "@{ … }" says about `id`; nothing when it isn't a mapping. `source` is the parsed text. */
export function readMetadata(
  id: string,
  { text, place }: ShapeDataText,
  source: string,
): DataMap | undefined {
  const value = readForgiving(text, (message) => {
    const { line, column, snippet } = sourcePosition(source, place);
    return new DravikError(
      `Metadata of "${id}" is not valid YAML. ${message} (${line}:${column})`,
      'syntax',
      { type: 'agentflow', line, column, snippet },
    );
  });
  return isDataMap(value) ? value : undefined;
}

/** Reads the text; one of several lines a second time without the commas that people leave at their ends. */
function readForgiving(text: string, errorFor: (message: string) => DravikError): DataValue {
  try {
    return readDataText(text);
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    const repaired = text.includes('\n') ? withoutLineCommas(text) : text;
    if (repaired !== text) {
      try {
        return readDataText(repaired);
      } catch {
        // The first message fits what the user wrote.
      }
    }
    throw errorFor(error.message);
  }
}

/** YAML without the commas at the ends of its lines, where they are neither text nor part of a list. */
export function withoutLineCommas(text: string): string {
  const state: LineState = { quote: '', depth: 0 };
  let blockIndent: number | undefined;
  return text
    .split('\n')
    .map((line) => {
      const indent = line.length - line.trimStart().length;
      const isInBlock = blockIndent !== undefined && (!line.trim() || indent > blockIndent);
      if (isInBlock) return line;
      blockIndent = undefined;
      const end = scanLine(line, state);
      if (state.quote || state.depth > 0) return line;
      const content = line.slice(0, end);
      if (/:[ \t]*[>|]\d*[+-]?[ \t]*$/.test(content)) blockIndent = indent;
      return content.replace(/,([ \t]*)$/, '$1') + line.slice(end);
    })
    .join('\n');
}

interface LineState {
  /** The sign of the text that is open. */
  quote: string;
  /** How many brackets are open. */
  depth: number;
}

/** Follows quotes and brackets through a line, and returns where its comment begins. */
function scanLine(line: string, state: LineState): number {
  for (let at = 0; at < line.length; at++) {
    const char = line.charAt(at);
    if (state.quote) {
      if (char === '\\' && state.quote === '"') at++;
      else if (char === state.quote) state.quote = '';
    } else if (char === '"' || char === "'") {
      state.quote = char;
    } else if (char === '[' || char === '{') {
      state.depth++;
    } else if (char === ']' || char === '}') {
      state.depth = Math.max(0, state.depth - 1);
    } else if (char === '#' && /^[ \t]?$/.test(line.charAt(at - 1))) {
      return at;
    }
  }
  return line.length;
}
