import { Icon, Mark } from '~/ui/icon';
import { canPickFolder, openRecentVault, pickVaultFolder } from '~/vault/opening/choose-vault';
import { forgetRecentVault } from '~/vault/opening/recent-vaults';
import { vaultState, type RecentVault } from '~/vault/session';

import './vault-start.css';

const noPicker =
  '이 브라우저는 폴더 저장을 지원하지 않습니다. 데스크톱 Vesk 또는 Chrome·Edge를 사용해 주세요.';

/** Shown while no vault is open: choose a folder, or one that was open before. */
export function VaultStart() {
  const error = vaultState.use((vault) => vault.error);
  const recent = vaultState.use((vault) => vault.recent);
  return (
    <div className="vk-start">
      <Mark size={56} />
      <h1>볼트 열기</h1>
      {canPickFolder() ? (
        <button className="vk-button is-primary" onClick={() => void pickVaultFolder()}>
          폴더 열기
        </button>
      ) : (
        <p className="vk-empty">{noPicker}</p>
      )}
      {error && (
        <p className="vk-error" role="alert">
          {error.replace(/^PERMISSION: /, '')}
        </p>
      )}
      {recent.length > 0 && (
        <section aria-labelledby="recent-vaults">
          <h2 id="recent-vaults">최근 볼트</h2>
          <ul>
            {recent.map((vault) => (
              <RecentRow key={vault.key} vault={vault} />
            ))}
          </ul>
        </section>
      )}
    </div>
  );
}

function RecentRow({ vault: { key, name, path } }: { readonly vault: RecentVault }) {
  const forget = `${name} 목록에서 빼기`;
  return (
    <li>
      <button className="vk-start-vault" onClick={() => void openRecentVault(key)}>
        <b>{name}</b>
        <small title={path}>{path}</small>
      </button>
      <button
        className="vk-button is-icon"
        aria-label={forget}
        title={forget}
        onClick={() => void forgetRecentVault(key)}
      >
        <Icon id="x" />
      </button>
    </li>
  );
}
