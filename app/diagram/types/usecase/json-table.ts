import { dataText, isDataMap, type DataMap, type DataValue } from '../../engine/config';
import { DravikError } from '../../engine/dravik-error';
import { restoreEntityEscapes } from '../../engine/entities';
import { JsonFault, readJson } from './json-reader';
import { lineColumnAt, sourceLineColumn } from './messages';
import type { Span } from './tokens';

export interface JsonRow {
  /** The way to the value; empty for the further values of a list. */
  readonly key: string;
  readonly value: string;
}

/** The object that stands there in a diagram's text. */
export function readJsonTable(body: string, literal: Span): DataMap {
  const text = body.slice(...literal);
  const result = tryJson(text);
  if (!(result instanceof JsonFault)) return isDataMap(result) ? result : new Map();
  // The place is counted in what the user wrote.
  const written = restoreEntityEscapes(text);
  const again = tryJson(written);
  const { offset, message } = again instanceof JsonFault ? again : result;
  const start = sourceLineColumn(body, literal[0]);
  const within = lineColumnAt(written, offset);
  const line = start.line + within.line - 1;
  const column = within.column + (within.line === 1 ? start.column - 1 : 0);
  throw new DravikError(`Invalid JSON: ${message} (line ${line}, column ${column})`, 'syntax', {
    type: 'usecase',
    line,
    column,
  });
}

function tryJson(text: string): DataValue | JsonFault {
  try {
    return readJson(text);
  } catch (error) {
    if (error instanceof JsonFault) return error;
    throw error;
  }
}

/** The values of an object, each with the way to it: "b.c[0].d". */
export function flattenJsonRows(object: DataMap): readonly JsonRow[] {
  const rows: JsonRow[] = [];
  addRows(rows, object);
  return rows;
}

function addRows(rows: JsonRow[], value: DataValue, path?: string) {
  const add = (text: string, key = path ?? '') => rows.push({ key, value: text });
  if (isDataMap(value)) {
    if (value.size === 0) add('{}');
    for (const [key, entry] of value) {
      addRows(rows, entry, path === undefined ? key : `${path}.${key}`);
    }
  } else if (typeof value !== 'object' || value === null) {
    add(dataText(value));
  } else if (value.length === 0) {
    add('[]');
  } else if (value.some((item) => typeof item === 'object' && item !== null)) {
    for (const [index, item] of value.entries()) addRows(rows, item, `${path}[${index}]`);
  } else {
    for (const [index, item] of value.entries()) add(dataText(item), index === 0 ? path : '');
  }
}
