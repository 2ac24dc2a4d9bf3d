import { dataText, isDataMap, toData, type DataValue } from '../../engine/config';

/** Adds the entries of a JSON object to an actor's links or properties; other texts say nothing. */
export function addEntries(entries: Map<string, string>, text: string): void {
  const data = readJson(text);
  if (!isDataMap(data)) return;
  for (const [key, value] of data) entries.set(key, dataText(value));
}

function readJson(text: string): DataValue {
  try {
    return toData(JSON.parse(text));
  } catch {
    return null;
  }
}

/** Adds a link such as "Dashboard @ https://…". */
export function addLink(links: Map<string, string>, text: string): void {
  const at = text.indexOf('@');
  if (at > 0) links.set(text.slice(0, at).trim(), text.slice(at + 1).trim());
}
