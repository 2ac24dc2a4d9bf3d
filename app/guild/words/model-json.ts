import { fieldsOf, isRecord, type Fields } from '~/base/fields';

/** The JSON object in a model's reply, whatever stands around it; null when there is none. */
export function readModelJson(reply: string): Fields | null {
  try {
    const json: unknown = JSON.parse(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1));
    return isRecord(json) ? fieldsOf(json) : null;
  } catch {
    return null;
  }
}
