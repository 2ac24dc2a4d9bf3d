import { Radio, RadioGroup } from '~/ui/radio-group';
import { SettingRow, SettingsCard } from '~/ui/settings-rows';
import { uiSound, useSound } from '~/sound/ui-sound';
import { appSettings, type Accent, type PaneStyle } from '~/workspace/settings';

import { AppearanceCards } from './appearance-cards';
import { NeedsVault } from './needs-vault';
import { SoundPackRow, SoundSwitch } from './sound-rows';

interface Look<Id> {
  readonly id: Id;
  readonly name: string;
  readonly note?: string;
}

const paneStyles: readonly Look<PaneStyle>[] = [
  { id: 'vesk', name: '베스크', note: '선 없이 종이 칸 · 모서리 귀' },
  { id: 'lines', name: '선', note: '선으로 가른 칸' },
  { id: 'terminal', name: '터미널', note: '각진 상자 · 테두리에 새긴 탭' },
];

const accentLabels: readonly Look<Accent>[] = [
  { id: 'ember', name: '불씨' },
  { id: 'blue', name: '청금' },
  { id: 'green', name: '이끼' },
  { id: 'purple', name: '자수정' },
  { id: 'rose', name: '장미' },
];

/** How the workspace looks and sounds. */
export function LooksPage() {
  const panes = appSettings.use((settings) => settings.panes);
  const accent = appSettings.use((settings) => settings.accent);
  const hasSounds = useSound(uiSound.isEnabled);
  return (
    <>
      <SettingsCard title="칸">
        <SettingRow label="칸 모양" note={paneStyles.find(({ id }) => id === panes)?.note}>
          <RadioGroup label="칸 모양" className="vk-choice">
            {paneStyles.map(({ id, name }) => (
              <Radio
                key={id}
                chosen={id === panes}
                onChoose={() => appSettings.set((settings) => ({ ...settings, panes: id }))}
              >
                {name}
              </Radio>
            ))}
          </RadioGroup>
        </SettingRow>
      </SettingsCard>
      <SettingsCard title="색">
        <SettingRow label="강조색" note={accentLabels.find(({ id }) => id === accent)?.name}>
          <RadioGroup label="강조색">
            {accentLabels.map(({ id, name }) => (
              <Radio
                key={id}
                className="vk-swatch"
                aria-label={name}
                title={name}
                style={{ '--swatch': `var(--vk-acc-${id})` }}
                chosen={id === accent}
                onChoose={() => appSettings.set((settings) => ({ ...settings, accent: id }))}
              />
            ))}
          </RadioGroup>
        </SettingRow>
      </SettingsCard>
      <SettingsCard title="소리">
        <SoundSwitch />
        {hasSounds && <SoundPackRow note />}
      </SettingsCard>
      <NeedsVault>
        <AppearanceCards />
      </NeedsVault>
    </>
  );
}
