import { SettingRow, SettingsCard, SettingSwitch } from '~/ui/settings-rows';
import { setWorkLink, workLinkOn, workStatus } from '~/servants/work/work-link';

import './work-page.css';

/** Lets the coding agent's sessions on this computer reach Vesk. */
export function WorkPage() {
  const isWanted = workLinkOn.use();
  const { on, url, installed, modDir, settings, sessions, error } = workStatus.use();
  return (
    <>
      <SettingsCard title="Claude 작업">
        <SettingSwitch
          on={isWanted}
          label="Claude 와 이어 주기"
          note="이 PC 의 Claude 세션이 하는 일이 서번트 목록 아래에 떠요 — 데스크톱 앱 · 터미널 모두"
          onToggle={() => void setWorkLink(!isWanted)}
        />
        {on && (
          <SettingRow label="창구">
            <code>{url}</code>
          </SettingRow>
        )}
        {isWanted && (
          <>
            <SettingRow label="다리 모드">
              {installed ? <code>{modDir}</code> : <span>깔리지 않았어요</span>}
            </SettingRow>
            <SettingRow label="이어진 세션">
              <span>{sessions > 0 ? `${sessions}개` : '아직 없어요'}</span>
            </SettingRow>
          </>
        )}
        {error && <p role="alert">{error}</p>}
      </SettingsCard>
      <SettingsCard>
        <p>
          켜면 Claude 설정(<code>{settings || '~/.claude/settings.json'}</code>)에 다리 모드 폴더를
          더해요 — 다른 설정은 그대로 두고, 끄면 그 폴더만 빼요. 켠 뒤에 새로 연 Claude 세션부터
          이어져요. 데스크톱 앱에 이미 열려 있던 세션은 앱을 완전히 종료했다 다시 열어야 해요.
          창구는 이 PC 안에서만 닿고, 목록은 볼트 · 서버에 남지 않아요.
        </p>
      </SettingsCard>
    </>
  );
}
