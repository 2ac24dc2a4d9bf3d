import { type Fields, fieldsOf, textOf } from '~/base/fields';
import { isVaultId, type ListedVault } from '~/base/sync-protocol';

import type { SyncBackend } from '../engine/sync-types';
import { importVaultKey } from '../seal/vault-keys';
import { createCloudBackend, type SyncAccount } from './cloud-backend';
import { askSite, ownSite, type SiteRoad } from './site-request';

/** Connects a vault to its copy at the site, which is made where there is none yet. */
export async function connectVault(
  ownerId: string,
  vaultId: string,
  name: string,
  site: SiteRoad = ownSite(),
): Promise<{ readonly account: SyncAccount; readonly backend: SyncBackend }> {
  const answer = await askToConnect(site, ownerId, vaultId, name);
  const { id, sync_id: syncId, key_id: keyId, root_key: rootKey } = answer;
  if (!isVaultId(id) || !isVaultId(syncId)) throw new Error(notConnected);
  if (id !== vaultId) throw new Error('이 볼트는 이 계정의 볼트가 아닙니다.');
  const keys = await importVaultKey(ownerId, syncId, keyId, rootKey);
  const account = { owner_id: ownerId, id, name: textOf(answer.name), sync_id: syncId, keys };
  return { account, backend: createCloudBackend(account, site) };
}

/** The account's first vault; its oldest, when it has some already. */
export async function createFirstVault(
  ownerId: string,
  name: string,
  site: SiteRoad = ownSite(),
): Promise<{ readonly id: string; readonly name: string }> {
  const answer = await askToConnect(site, ownerId, null, name);
  if (!isVaultId(answer.id)) throw new Error(notConnected);
  return { id: answer.id, name: textOf(answer.name) };
}

/** Resolves to the name that the site kept. */
export async function renameVault(
  id: string,
  name: string,
  site: SiteRoad = ownSite(),
): Promise<string> {
  return textOf(fieldsOf(await post(site, 'vaults/rename', { id, name })).name);
}

export async function listVaults(site: SiteRoad = ownSite()): Promise<readonly ListedVault[]> {
  const vaults = await askSite(site, 'vaults');
  if (!Array.isArray(vaults)) throw new Error('계정의 볼트 목록을 읽지 못했습니다.');
  return vaults;
}

const notConnected = '계정 보관함을 연결하지 못했습니다.';

/** Whatever account the site takes the session for: only this one's vaults are of use here. */
async function askToConnect(
  site: SiteRoad,
  ownerId: string,
  id: string | null,
  name: string,
): Promise<Fields> {
  const answer = fieldsOf(await post(site, 'vaults/connect', { id, name }));
  if (answer.owner_id !== ownerId) throw new Error(notConnected);
  return answer;
}

const post = (site: SiteRoad, path: string, body: object): Promise<unknown> =>
  askSite(site, path, { method: 'POST', body: JSON.stringify(body) });
