import { isRecord } from '~/base/fields';
import { mergeText } from '~/base/line-merge';
import { isPropertyLine, joinFrontMatter, parseFrontMatter } from '~/grammar/front-matter';

/**
 * Joins two edits of one scroll: the front matter property by property, the body line by line. Null
 * when too much differs to be compared.
 */
export function mergeMarkdown(ancestor: string, local: string, remote: string): string | null {
  const before = parseFrontMatter(ancestor);
  const mine = parseFrontMatter(local);
  const theirs = parseFrontMatter(remote);
  const body = mergeText(before.body, mine.body, theirs.body);
  if (body === null) return null;
  const inner = mergeProperties(before.inner, mine.inner, theirs.inner);
  if (inner === '') return body;
  const { front, inner: replaced } = mine.front === '' ? theirs : mine;
  const start = front.indexOf('\n') + 1;
  const merged = front.slice(0, start) + inner + front.slice(start + replaced.length);
  return joinFrontMatter(merged, body);
}

/** Of a property that both sides changed to something else, only one value can stay: the local one. */
function mergeProperties(ancestor: string, local: string, remote: string): string {
  const before = propertyTexts(ancestor);
  const mine = propertyTexts(local);
  const theirs = propertyTexts(remote);
  return Array.from(new Set([...mine.keys(), ...theirs.keys()]), (key) => {
    const own = mine.get(key) ?? '';
    const merged = mergeText(before.get(key) ?? '', own, theirs.get(key) ?? '');
    const values = merged?.split('\n').filter(isPropertyLine).length ?? Infinity;
    return merged !== null && values <= 1 ? merged : own;
  }).join('');
}

/** Each property's lines as they were written, by its key; what stands above the first under ''. */
function propertyTexts(inner: string): Map<string, string> {
  const texts = new Map<string, string>();
  let key = '';
  for (const line of inner.match(/[^\n]*\n/g) ?? []) {
    if (isPropertyLine(line)) key = line.slice(0, line.indexOf(':'));
    texts.set(key, (texts.get(key) ?? '') + line);
  }
  return texts;
}

/**
 * Joins two edits of one data file, member by member and, in lists of records with an `id`, record
 * by record. Null when one of them can't be read.
 */
export function mergeJson(ancestor: string, local: string, remote: string): string | null {
  if (local === remote || ancestor === remote) return local;
  if (ancestor === local) return remote;
  try {
    const merged = mergeValues(JSON.parse(ancestor), JSON.parse(local), JSON.parse(remote));
    return `${JSON.stringify(merged, null, 2)}\n`;
  } catch {
    return null;
  }
}

/**
 * Joins two edits of a JSON value that stands under `key`; undefined is a missing value. A change
 * wins over a deletion, and of two changes of one plain value the local one.
 */
export function mergeValues(base: unknown, local: unknown, remote: unknown, key = ''): unknown {
  if (isSame(local, remote) || isSame(base, remote)) return local;
  if (isSame(base, local)) return remote;
  if (key === 'updatedAt' && [base, local, remote].every(Number.isFinite)) {
    return Math.max(Number(local), Number(remote));
  }
  const objects = readAll(membersOf, base, local, remote);
  if (objects) {
    const [before, mine, theirs] = objects;
    const keys = [...before.keys(), ...mine.keys(), ...theirs.keys()];
    return Object.fromEntries(mergeEach(objects, keys, (member) => member));
  }
  const lists = readAll(recordsOf, base, local, remote);
  if (lists) {
    const [, mine, theirs] = lists;
    return mergeEach(lists, [...theirs.keys(), ...mine.keys()]).map(([, record]) => record);
  }
  return local === undefined ? remote : local;
}

type Three<Key> = readonly [
  before: ReadonlyMap<Key, unknown>,
  mine: ReadonlyMap<Key, unknown>,
  theirs: ReadonlyMap<Key, unknown>,
];

/** The three values as maps, null unless all are of the kind that `read` knows. */
function readAll<Key>(
  read: (value: unknown) => Map<Key, unknown> | null,
  base: unknown,
  local: unknown,
  remote: unknown,
): Three<Key> | null {
  const before = base === undefined ? new Map<Key, unknown>() : read(base);
  const mine = read(local);
  const theirs = read(remote);
  return before && mine && theirs && [before, mine, theirs];
}

function mergeEach<Key>(
  [before, mine, theirs]: Three<Key>,
  keys: readonly Key[],
  nameOf: (key: Key) => string = () => '',
): [Key, unknown][] {
  return Array.from(new Set(keys), (key): [Key, unknown] => [
    key,
    mergeValues(before.get(key), mine.get(key), theirs.get(key), nameOf(key)),
  ]).filter(([, value]) => value !== undefined);
}

function membersOf(value: unknown): Map<string, unknown> | null {
  return isRecord(value) ? new Map(Object.entries(value)) : null;
}

/** The items of a list of records by their ids, null for any other list. */
function recordsOf(value: unknown): Map<unknown, unknown> | null {
  if (!Array.isArray(value)) return null;
  const records = new Map<unknown, unknown>();
  for (const item of value) records.set(membersOf(item)?.get('id'), item);
  return records.has(undefined) || records.size < value.length ? null : records;
}

/** Whether two JSON values hold the same; the order of an object's members doesn't matter. */
function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => isSame(item, b[index]));
  }
  const members = membersOf(a);
  const others = membersOf(b);
  if (!members || members.size !== others?.size) return false;
  return [...members].every(([key, value]) => others.has(key) && isSame(value, others.get(key)));
}
