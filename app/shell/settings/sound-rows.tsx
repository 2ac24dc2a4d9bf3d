import { Picker } from '~/ui/picker';
import { SettingRow, SettingSwitch } from '~/ui/settings-rows';
import { soundPackChoices } from '~/sound/packs';
import { uiSound, useSound } from '~/sound/ui-sound';

export const SoundSwitch = () => (
  <SettingSwitch
    on={useSound(uiSound.isEnabled)}
    label="효과음"
    note="단추 · 탭 · 스위치를 누를 때"
    onToggle={uiSound.toggle}
  />
);

/** The kinds of sound to choose from; `note` tells what the chosen one is like. */
export function SoundPackRow({ note = false }: { readonly note?: boolean }) {
  const chosen = useSound(uiSound.getPack);
  const description = soundPackChoices.find(({ name }) => name === chosen)?.description;
  return (
    <SettingRow label="소리 묶음" note={note && description}>
      <Picker
        label="소리 묶음"
        title={description}
        options={soundPackChoices.map(({ name, label }) => ({ id: name, name: label }))}
        chosen={chosen}
        onChoose={uiSound.setPack}
      />
    </SettingRow>
  );
}
