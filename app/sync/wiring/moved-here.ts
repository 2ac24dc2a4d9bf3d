import type { Renames } from '~/vault/changes';
import type { VaultSession } from '~/vault/session';

/** Old path → the path that the file has by now. */
const moves = new WeakMap<VaultSession, Map<string, string>>();

/** Remembers where files went, for what other devices still write at their old places. */
export function noteMoves(session: VaultSession, renames: Renames): void {
  const known = moves.get(session) ?? new Map<string, string>();
  for (const [from, to] of known) known.set(from, renames.get(to) ?? to);
  for (const [from, to] of renames) known.set(from, to).delete(to);
  moves.set(session, known);
}

/** Where the file lies that stood here; null when nobody moved it, or into the trash. */
export function movedTo(session: VaultSession, path: string): string | null {
  const place = moves.get(session)?.get(path);
  return place === undefined || place.startsWith('.trash/') ? null : place;
}
