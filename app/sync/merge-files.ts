import { isRecord } from '~/base/fields';
import { mergeText } from '~/base/line-merge';
import { isPropertyLine, joinFrontMatter, parseFrontMatter, unquote } from '~/grammar/front-matter';

/**
 * Joins two edits of one scroll: the front matter property by property, the body line by line. Null
 * when one file can't have both.
 */
export function mergeMarkdown(ancestor: string, local: string, remote: string): string | null {
  const before = parseFrontMatter(ancestor);
  const mine = parseFrontMatter(local);
  const theirs = parseFrontMatter(remote);
  const body = mergeText(before.body, mine.body, theirs.body);
  if (body === null) return null;
  const inner = mergeProperties(before.inner, mine.inner, theirs.inner);
  if (inner === null) return null;
  if (inner === '') return body;
  const { front, inner: replaced } = mine.front === '' ? theirs : mine;
  const start = front.indexOf('\n') + 1;
  const merged = front.slice(0, start) + inner + front.slice(start + replaced.length);
  return joinFrontMatter(merged, body);
}

/** What Vesk writes into front matter itself. Of two such values one will do. */
const ownProperties = new Set(['상태', 'revised']);

/** Null when both sides gave one property different values: then only the user knows. */
function mergeProperties(ancestor: string, local: string, remote: string): string | null {
  const before = propertyTexts(ancestor);
  const mine = propertyTexts(local);
  const theirs = propertyTexts(remote);
  let merged = '';
  for (const key of new Set([...mine.keys(), ...theirs.keys()])) {
    const [old, own, other] = [before, mine, theirs].map((texts) => texts.get(key) ?? '');
    const text = mergeProperty(key, old, own, other);
    if (text === null) return null;
    merged += text;
  }
  return merged;
}

function mergeProperty(key: string, old = '', own = '', other = ''): string | null {
  if (own === other || old === other) return own;
  if (old === own) return other;
  // A change outlives a deletion.
  if (own === '' || other === '') return own + other;
  const lists = [old, own, other].map(listOf);
  const [before, mine, theirs] = lists;
  if (mine && theirs) return joinLists(before?.items ?? new Map(), mine, theirs);
  // Words that stand above all properties, or a value of several lines.
  const isLong = key === '' || (own.trimEnd().includes('\n') && other.trimEnd().includes('\n'));
  if (isLong) return mergeText(old, own, other);
  return ownProperties.has(key) ? own : null;
}

interface PropertyList {
  /** Each item as it is written, by what it says. */
  readonly items: ReadonlyMap<string, string>;
  readonly write: (items: readonly string[]) => string;
}

/** A property as a list, null when it has a single value or is too involved. */
function listOf(text: string): PropertyList | null {
  const lineEnd = text.endsWith('\r\n') ? '\r\n' : '\n';
  const byMeaning = (items: readonly string[]) => {
    const written = items.map((item) => item.trim()).filter((item) => item !== '');
    // A comma within quotes is no end of an item.
    const isWhole = written.every((item) => !/^["']/.test(item) || unquote(item) !== item);
    return isWhole ? new Map(written.map((item) => [unquote(item), item])) : null;
  };
  const [, start, inline] = /^([^:]+:[ \t]*)\[([^\n]*)\]\s*$/.exec(text) ?? [];
  if (start !== undefined && inline !== undefined) {
    const items = byMeaning(inline.split(','));
    return items && { items, write: (all) => `${start}[${all.join(', ')}]${lineEnd}` };
  }
  const [head = '', ...lines] = text.match(/[^\n]*\n/g) ?? [];
  const isBlock = /:\s*$/.test(head) && lines.every((line) => /^\s*-\s/.test(line));
  if (!isBlock) return null;
  const items = byMeaning(lines.map((line) => line.replace(/^\s*-/, '')));
  const dash = /^\s*-\s+/.exec(lines[0] ?? '')?.[0] ?? '  - ';
  return (
    items && { items, write: (all) => head + all.map((item) => dash + item + lineEnd).join('') }
  );
}

/** An item stays unless one side took it out; what either side added comes after that. */
function joinLists(
  before: ReadonlyMap<string, string>,
  mine: PropertyList,
  theirs: PropertyList,
): string {
  const kept = [...mine.items].filter(([name]) => theirs.items.has(name) || !before.has(name));
  const added = [...theirs.items].filter(([name]) => !mine.items.has(name) && !before.has(name));
  return mine.write([...kept, ...added].map(([, item]) => item));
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
 * by record. The ancestor is empty when there was none. Null when one of them can't be read.
 */
export function mergeJson(ancestor: string, local: string, remote: string): string | null {
  if (local === remote || ancestor === remote) return local;
  if (ancestor === local) return remote;
  try {
    const before: unknown = ancestor === '' ? undefined : JSON.parse(ancestor);
    const merged = mergeValues(before, JSON.parse(local), JSON.parse(remote));
    return `${JSON.stringify(merged, null, 2)}\n`;
  } catch {
    return null;
  }
}

/**
 * Joins two edits of a JSON value that stands under `key`; undefined is a missing value. A change
 * wins over a deletion, and of two changes of one plain value the local one.
 */
function mergeValues(base: unknown, local: unknown, remote: unknown, key = ''): unknown {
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
