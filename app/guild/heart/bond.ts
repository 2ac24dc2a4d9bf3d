import { fieldsOf } from '~/base/fields';
import { toDayKey } from '~/grammar/days';
import { vaultJsonStore } from '~/vault/files/json-file';
import type { VaultSession } from '~/vault/session';

import { seedOf } from '../people/servants-file';
import { bondAfterMessage, driftBond, newBond, normalizeBond, type Bond } from './bond-steps';

interface BondFile {
  readonly version: 1;
  /** By servant. They travel with the vault; those of removed servants stay. */
  readonly bonds: ReadonlyMap<string, Bond>;
}

const bondFile = vaultJsonStore<BondFile>(
  '.vesk/data/servant-bond.json',
  (json) => {
    const entries = Object.entries(fieldsOf(fieldsOf(json).bonds));
    return { version: 1, bonds: new Map(entries.map(([id, bond]) => [id, normalizeBond(bond)])) };
  },
  { version: 1, bonds: new Map() },
);

const storedIn = ({ bonds }: BondFile, servantId: string): Bond => bonds.get(servantId) ?? newBond;

const today = (bond: Bond, servantId: string): Bond =>
  driftBond(bond, toDayKey(Date.now()), seedOf(servantId));

/** The bond as the days since the last message have left it. */
export const bondOf = (servantId: string): Bond =>
  today(storedIn(bondFile.store.get(), servantId), servantId);

export const useBond = (servantId: string): Bond =>
  today(
    bondFile.store.use((file) => storedIn(file, servantId)),
    servantId,
  );

/**
 * Lets the bond feel a message of the user's in the vault in which it was written. Returns the stages before
 * and after it when they differ. A bond that can't be written is no reason not to answer.
 */
export async function recordBondMessage(
  servantId: string,
  message: string,
  session: VaultSession,
): Promise<{ readonly from: number; readonly to: number } | null> {
  const now = Date.now();
  const seed = seedOf(servantId);
  const from = storedIn(bondFile.store.get(), servantId).stage;
  try {
    await bondFile.update(({ bonds }) => {
      const before = bonds.get(servantId) ?? newBond;
      const after = bondAfterMessage(before, toDayKey(now), message, seed, now);
      return { version: 1, bonds: new Map(bonds).set(servantId, after) };
    }, session);
  } catch {
    return null;
  }
  const to = storedIn(bondFile.store.get(), servantId).stage;
  return from === to ? null : { from, to };
}
