import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface VennModel extends DocumentTexts {
  readonly type: 'venn';
  /** Sets and unions in the order of the source. */
  readonly subsets: VennSubset[];
  /** The names of the sets. */
  readonly known: Set<string>;
  readonly textNodes: VennText[];
  readonly styles: VennStyle[];
}

export interface VennSubset {
  /** Sorted, so that a union is the same however it was written. */
  readonly sets: readonly string[];
  readonly size: number;
  readonly label?: string | undefined;
}

/** A text inside a set or a union. */
interface VennText {
  readonly sets: readonly string[];
  readonly id: string;
  readonly label?: string | undefined;
}

interface VennStyle {
  readonly sets: readonly string[];
  /** "property:value". */
  readonly declarations: readonly string[];
}

export const newVennModel = (): VennModel => ({
  type: 'venn',
  subsets: [],
  known: new Set(),
  textNodes: [],
  styles: [],
});

/** A name or label without the quotes around it. */
export function unquoteName(text: string): string {
  const trimmed = text.trim();
  const isQuoted = trimmed.length > 1 && trimmed.startsWith('"') && trimmed.endsWith('"');
  return isQuoted ? trimmed.slice(1, -1) : trimmed;
}

/** The size of a set without one. */
const usualSize = 10;

/** Adds a set or, for several names, their union. Unions are smaller, the more sets they are of. */
export function addSubset(
  { subsets, known }: VennModel,
  names: readonly string[],
  label: string | undefined,
  size = usualSize / names.length ** 2,
): void {
  const [name = ''] = names;
  if (names.length === 1) known.add(name);
  subsets.push({ sets: names.toSorted(), label, size });
}

/** Unions are of sets that were written before them. */
export function checkUnion({ known }: VennModel, names: readonly string[]): void {
  if (names.length < 2) throw vennError('union requires multiple identifiers');
  const unknown = names.filter((name) => !known.has(name));
  if (unknown.length > 0) throw vennError(`unknown set identifier: ${unknown.join(', ')}`);
}

const vennError = (message: string) => new DravikError(message, 'semantic', { type: 'venn' });
