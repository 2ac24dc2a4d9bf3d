import { randomBytes, randomUUID } from 'node:crypto';

import { longestVaultName } from '~/base/account-limits';
import { toBase64 } from '~/base/bytes';
import { textOf } from '~/base/fields';
import { isVaultId, type ConnectedVault, type ListedVault } from '~/base/sync-protocol';

import { holdUser } from '../accounts/site-sessions';
import { Refusal, type AccountCall, type Answer } from '../site-call';

function nameOf(value: unknown): string {
  const name = textOf(value).trim();
  if (name && name.length <= longestVaultName) return name;
  throw new Refusal(400, 'INVALID_NAME', `볼트 이름을 확인해 주세요(${longestVaultName}자까지).`);
}

/**
 * Resolves to the vault of this id with its key. Folders outlive accounts, so an unknown id becomes a
 * new vault; no id means the oldest one.
 */
export async function connect({ site, session, fields }: AccountCall): Promise<Answer> {
  const { id } = fields;
  if (id !== null && !isVaultId(id)) {
    throw new Refusal(400, 'INVALID_VAULT', '볼트의 이름표가 올바르지 않습니다.');
  }
  const name = nameOf(fields.name);
  const vault = await site.db.change(async (change) => {
    // Two devices may make the first vault at once.
    await holdUser(change, session.userId);
    const vaults = change.selectFrom('vaults').selectAll();
    const found = await (
      id === null
        ? vaults.where('user_id', '=', session.userId).orderBy('created_at').orderBy('sync_id')
        : vaults.where('id', '=', id)
    )
      .limit(1)
      .executeTakeFirst();
    if (found) return found;
    const sync_id = randomUUID();
    return change
      .insertInto('vaults')
      .values({
        sync_id,
        id: id ?? randomUUID(),
        user_id: session.userId,
        name,
        created_at: Date.now(),
        key_id: randomUUID(),
        wrapped_key: site.keys.wrapKey(randomBytes(32), sync_id),
        seq: 0,
      })
      .returningAll()
      .executeTakeFirstOrThrow();
  });
  if (vault.user_id !== session.userId) {
    throw new Refusal(403, 'OTHER_ACCOUNT', '이 볼트는 이 계정의 볼트가 아닙니다.');
  }
  const json: ConnectedVault = {
    owner_id: vault.user_id,
    id: vault.id,
    name: vault.name,
    sync_id: vault.sync_id,
    key_id: vault.key_id,
    root_key: toBase64(site.keys.unwrapKey(vault.wrapped_key, vault.sync_id)),
  };
  return { json };
}

export async function rename({ site, session, fields }: AccountCall): Promise<Answer> {
  const name = nameOf(fields.name);
  const renamed = await site.db
    .updateTable('vaults')
    .set({ name })
    .where('id', '=', textOf(fields.id))
    .where('user_id', '=', session.userId)
    .returning('name')
    .executeTakeFirst();
  if (!renamed) throw new Refusal(404, 'NOT_FOUND', '볼트를 찾을 수 없습니다.');
  return { json: renamed };
}

export async function list({ site, session }: AccountCall): Promise<Answer> {
  const vaults = await site.db
    .selectFrom('vaults')
    .select(['id', 'name', 'created_at'])
    .where('user_id', '=', session.userId)
    .orderBy('created_at')
    .orderBy('sync_id')
    .execute();
  const json: ListedVault[] = vaults.map(({ id, name, created_at }) => ({
    id,
    name,
    created_at: new Date(created_at).toISOString(),
  }));
  return { json };
}
