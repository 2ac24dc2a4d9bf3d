/** A value as front matter, directives and shape data write it. Mappings are maps: their keys are user text. */
export type DataValue = null | boolean | number | string | readonly DataValue[] | DataMap;
export type DataMap = ReadonlyMap<string, DataValue>;

/** All settings that reach a diagram; each type reads its own section. */
export type DiagramConfig = DataMap;

const noData: DataMap = new Map();

/** Keys that a merge never takes over, so that no later reader can meet them in a plain object. */
const refusedKeys: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype']);

export const isDataMap = (value: DataValue | undefined): value is DataMap => value instanceof Map;

/** A value written as text, as titles and keys are. */
export function dataText(value: DataValue): string {
  if (isDataMap(value)) return '';
  return typeof value === 'object' && value !== null ? value.map(dataText).join() : String(value);
}

/** The first of the named sections that is a mapping, else an empty one. */
export function configSection(config: DiagramConfig, ...names: readonly string[]): DataMap {
  for (const name of names) {
    const section = config.get(name);
    if (isDataMap(section)) return section;
  }
  return noData;
}

/** Plain objects and lists, such as parsed JSON, as data; what has no counterpart becomes null. */
export function toData(value: unknown): DataValue {
  if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') {
    return value;
  }
  if (typeof value !== 'object' || value === null) return null;
  if (Array.isArray(value)) return value.map(toData);
  return new Map(Object.entries(value).map(([key, entry]) => [key, toData(entry)]));
}

/** Lays `source` over `target`: mappings on both sides merge, everything else is replaced. */
export function deepMerge(target: DataMap, source: DataMap): DataMap {
  const merged = new Map(target);
  for (const [key, value] of source) {
    if (refusedKeys.has(key)) continue;
    const current = merged.get(key);
    merged.set(
      key,
      isDataMap(value) ? deepMerge(isDataMap(current) ? current : noData, value) : value,
    );
  }
  return merged;
}
