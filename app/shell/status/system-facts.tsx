import { useEffect, useState } from 'react';

import { buildRecord } from '~/base/build-record';
import { desktopShell } from '~/base/desktop-door';
import { phoneShell } from '~/base/phone-door';
import { SyncFacts } from '~/sync/panel/sync-facts';
import { Radio, RadioGroup } from '~/ui/radio-group';
import { vaultState } from '~/vault/session';
import { shellStore, type Theme } from '~/workspace/shell-state';

import { storageText } from './storage-text';

import './system-facts.css';

/** What there is to know of the connection, the vault and this device, and the theme. */
export function SystemFacts({ isOnline }: { readonly isOnline: boolean }) {
  const vault = vaultState.use(({ phase, name }) => (phase === 'ready' ? name : null));
  const theme = shellStore.use((shell) => shell.theme);
  const storage = useStorageText();
  const { build, hash, date } = buildRecord() ?? {};
  const buildText = [build, hash?.slice(0, 7), date].filter(Boolean).join(' · ');
  const choose = (next: Theme) => shellStore.set((shell) => ({ ...shell, theme: next }));
  return (
    <dl className="vk-facts">
      <SyncFacts />
      <div>
        <dt>연결</dt>
        <dd className={isOnline ? undefined : 'is-bad'}>{isOnline ? '온라인' : '오프라인'}</dd>
      </div>
      <div>
        <dt>볼트</dt>
        <dd title={vault ?? undefined}>{vault ?? '열리지 않음'}</dd>
      </div>
      <div>
        <dt>실행</dt>
        <dd>{desktopShell() ? '데스크톱 앱' : phoneShell() ? '폰 앱' : '웹'}</dd>
      </div>
      {storage && (
        <div>
          <dt>저장 공간</dt>
          <dd>{storage}</dd>
        </div>
      )}
      {buildText && (
        <div>
          <dt>빌드</dt>
          <dd>{buildText}</dd>
        </div>
      )}
      <div className="vk-theme-choice">
        <dt>밝기</dt>
        <dd>
          <RadioGroup label="밝기" className="vk-choice">
            <Radio chosen={theme === 'light'} onChoose={() => choose('light')}>
              밝게
            </Radio>
            <Radio chosen={theme === 'dark'} onChoose={() => choose('dark')}>
              어둡게
            </Radio>
          </RadioGroup>
        </dd>
      </div>
    </dl>
  );
}

/** Asked once; nothing where the browser doesn't tell. */
function useStorageText(): string | undefined {
  const [text, setText] = useState<string>();
  useEffect(() => {
    let isShown = true;
    // Only pages with a safe address have `storage`.
    const { storage }: { readonly storage?: StorageManager } = navigator;
    storage?.estimate().then(
      (estimate) => isShown && setText(storageText(estimate)),
      () => undefined,
    );
    return () => {
      isShown = false;
    };
  }, []);
  return text;
}
