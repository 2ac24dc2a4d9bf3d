import { fnv1a } from '~/base/seeded-draws';

/** The number from which a servant's own leanings are drawn: the same on every device, for good. */
export const servantSeed = ({ id, seed }: { readonly id: string; readonly seed?: unknown }) =>
  typeof seed === 'number' ? seed >>> 0 : fnv1a(id);
