import type { ReactNode } from 'react';

import { Icon } from '~/ui/icon';
import { Radio, RadioGroup } from '~/ui/radio-group';
import { SettingsCard, SettingSwitch } from '~/ui/settings-rows';
import { vaultState } from '~/vault/session';
import {
  appearance,
  setTheme,
  snippetNames,
  themeNames,
  toggleSnippet,
} from '~/workspace/look/appearance';

import './appearance-cards.css';

/** The looks that the vault brings along. */
export function AppearanceCards() {
  const files = vaultState.use((vault) => vault.files);
  const { theme, snippets } = appearance.use();
  const themes = themeNames(files);
  const snippetsHere = snippetNames(files);
  return (
    <>
      <SettingsCard title="테마">
        <RadioGroup label="테마" className="vk-themes">
          <ThemeRow name={null} note="종이 · 먹" chosen={theme} />
          {themes.map((name) => (
            <ThemeRow key={name} name={name} chosen={theme} />
          ))}
          {theme !== null && !themes.includes(theme) && (
            <ThemeRow name={theme} note="파일이 없어요 — 기본으로 보여요" chosen={theme} />
          )}
        </RadioGroup>
        <p>
          볼트의 <code>.vesk/themes/이름/theme.css</code>&nbsp;가 여기 보여요. 밝게 · 어둡게는
          레일의 SYS에서 바꿔요.
        </p>
      </SettingsCard>
      <SettingsCard title="스니펫">
        {snippetsHere.map((name) => (
          <SettingSwitch
            key={name}
            on={snippets.includes(name)}
            label={name}
            onToggle={() => void toggleSnippet(name)}
          />
        ))}
        <p>
          {snippetsHere.length === 0 && '아직 없어요. '}볼트의 <code>.vesk/snippets/이름.css</code>
          &nbsp;를 켜고 끌 수 있어요. 고치면 바로 바뀌어요.
        </p>
      </SettingsCard>
    </>
  );
}

interface ThemeRowProps {
  /** Null for the built-in look. */
  readonly name: string | null;
  readonly note?: ReactNode;
  readonly chosen: string | null;
}

const ThemeRow = ({ name, note, chosen }: ThemeRowProps) => (
  <Radio chosen={name === chosen} onChoose={() => void setTheme(name)}>
    <span>{name ?? '기본'}</span>
    {note && <small>{note}</small>}
    {name === chosen && <Icon id="check" />}
  </Radio>
);
