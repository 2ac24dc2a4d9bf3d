import { fieldsOf, isRecord, textOf, type Fields } from '~/base/fields';

import { foldSpaces } from './memory-stems';

/** The JSON object in a model's reply, whatever stands around it; null when there is none. */
export function readModelJson(reply: string): Fields | null {
  try {
    const json: unknown = JSON.parse(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1));
    return isRecord(json) ? fieldsOf(json) : null;
  } catch {
    return null;
  }
}

/** A text of such an object on one line, with at most so many characters; "" for anything else. */
export const shortText = (value: unknown, length = Infinity): string =>
  foldSpaces(textOf(value)).slice(0, length);
