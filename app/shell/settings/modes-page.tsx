import { desktopShell } from '~/base/desktop-door';
import { ModeSlot } from '~/ui/mode-slot';
import { runAction } from '~/ui/run-action';
import { SettingsCard, SettingSwitch } from '~/ui/settings-rows';
import { vaultState } from '~/vault/session';
import { modeRegistry } from '~/workspace/mode-registry';

import { forgetRefusal, useIsRefused, useModesOnDevice } from '../modes/mode-consent';
import { enabledStore, modesStore, toggleMode, type ModeEntry } from '../modes/mode-list';
import { reloadModes, setModesOnDevice } from '../modes/run-modes';
import { NeedsVault } from './needs-vault';

import './modes-page.css';

/** The plug-ins that lie in the vault. */
export function ModesPage() {
  const runsHere = useModesOnDevice();
  const list = modesStore.use((modes) => modes.list);
  return (
    <NeedsVault>
      <SettingsCard title="실행">
        <SettingSwitch
          on={runsHere}
          label="이 기기에서 모드 실행"
          note="설치한 모드는 Vesk와 같은 권한으로 돌아요 — 믿는 것만 켜세요"
          onToggle={() => setModesOnDevice(!runsHere)}
        />
      </SettingsCard>
      <SettingsCard title="설치한 모드">
        {list.map((entry) => (
          <ModeRow key={entry.folder} entry={entry} runsHere={runsHere} />
        ))}
        <p>
          {list.length === 0 && '아직 없어요. '}볼트의 <code>.vesk/modes/이름/</code>&nbsp;에{' '}
          <code>manifest.json</code>&nbsp;과 <code>main.js</code>&nbsp;를 두면 여기 보여요.{' '}
          <button
            type="button"
            className="vk-mode-reload"
            onClick={() => void runAction('다시 읽기', reloadModes)}
          >
            다시 읽기
          </button>
        </p>
      </SettingsCard>
    </NeedsVault>
  );
}

interface ModeRowProps {
  readonly entry: ModeEntry;
  readonly runsHere: boolean;
}

function ModeRow({ entry, runsHere }: ModeRowProps) {
  const { folder, manifest } = entry;
  const { running, failed } = modesStore.use();
  const isOn = enabledStore.use(({ enabled }) => enabled.includes(folder));
  const isRunning = running.includes(folder);
  const isRefused = useIsRefused(folder);
  const panel = modeRegistry.use((registry) =>
    registry.settings.find(({ owner }) => owner === manifest?.id),
  );
  const origin = [manifest?.version, manifest?.author].filter(Boolean).join(' · ') || folder;
  const needsDesktop = isOn && !isRunning && manifest?.isDesktopOnly && !desktopShell();
  const trouble =
    entry.error ??
    failed.get(folder) ??
    (isOn && !runsHere
      ? '켜져 있지만 이 기기에서는 쉬어요 — 위의 "이 기기에서 모드 실행"을 켜면 돌아요'
      : needsDesktop
        ? '데스크톱 앱에서만 돌아요'
        : isOn && isRefused
          ? '이 기기에서는 쉬게 두었어요 — 껐다 켜면 다시 물어요'
          : undefined);
  return (
    <>
      <SettingSwitch
        on={isOn}
        label={manifest?.name ?? folder}
        note={
          <>
            {origin}
            {manifest?.description && <span>{manifest.description}</span>}
          </>
        }
        disabled={manifest === null}
        onToggle={() => {
          forgetRefusal(vaultState.get().key, folder);
          void toggleMode(folder);
        }}
      />
      {trouble && <p className="vk-mode-trouble">{trouble}</p>}
      {isRunning && panel && (
        <ModeSlot render={panel.render} owner={panel.owner} className="vk-mode-panel" />
      )}
    </>
  );
}
