import type { MetadataPair } from './syntax';

/** What an id can name. */
export type NamedKind = 'actor' | 'usecase' | 'boundary' | 'json' | 'edge';

export type MetadataValues = ReadonlyMap<string, string | boolean>;

type Rule = 'text' | 'boolean' | readonly string[];

/** What can be said of each kind, and with which values. */
const rules: Readonly<Record<NamedKind, ReadonlyMap<string, Rule>>> = {
  actor: new Map<string, Rule>([
    ['type', ['normal', 'hollow', 'awesome']],
    ['icon', 'text'],
    ['business', 'boolean'],
  ]),
  usecase: new Map([['business', 'boolean']]),
  boundary: new Map([['type', ['rect', 'package']]]),
  json: new Map(),
  edge: new Map<string, Rule>([
    ['animate', 'boolean'],
    ['animation', ['fast', 'slow']],
  ]),
};

export function isAllowed(kind: NamedKind, { key, value }: MetadataPair): boolean {
  const rule = rules[kind].get(key);
  if (rule === undefined) return false;
  if (typeof value === 'boolean') return rule === 'boolean';
  return rule === 'text' || (rule !== 'boolean' && rule.includes(value));
}

/** The kind that only such pairs can describe, for messages. */
export function inferMetadataKind(pairs: readonly MetadataPair[]): NamedKind | undefined {
  let kinds: readonly NamedKind[] = ['actor', 'usecase', 'boundary', 'edge'];
  for (const { key, value } of pairs) {
    const possible = kindsWith(key, value);
    if (!possible) return undefined;
    kinds = kinds.filter((kind) => possible.includes(kind));
  }
  return kinds.length === 1 ? kinds[0] : undefined;
}

function kindsWith(key: string, value: string | boolean): readonly NamedKind[] | undefined {
  switch (key) {
    case 'icon':
      return ['actor'];
    case 'animate':
    case 'animation':
      return ['edge'];
    case 'business':
      return ['actor', 'usecase'];
    case 'type':
      return (['boundary', 'actor'] as const).filter((kind) =>
        isAllowed(kind, { key, value, keySpan: [0, 0] }),
      );
    default:
      return undefined;
  }
}
