import { SettingRow } from '~/ui/settings-rows';
import { Slider } from '~/ui/slider';
import { uiSound, useSound } from '~/sound/ui-sound';
import { setVolume, volumeStore, type Volumes } from '~/workspace/volumes';

import { SoundPackRow, SoundSwitch } from '../settings/sound-rows';

import './sound-popover.css';

/** How loud the application is, and what it sounds like. */
export function SoundPopover() {
  const enabled = useSound(uiSound.isEnabled);
  return (
    <>
      <LongVolumeRow kind="flow" name="Flow" />
      <LongVolumeRow kind="voice" name="서번트 목소리" />
      <SoundSwitch />
      {enabled && (
        <>
          <SoundPackRow />
          <VolumeRow />
          <LastSound />
        </>
      )}
    </>
  );
}

interface LongVolumeRowProps {
  readonly kind: keyof Volumes;
  readonly name: string;
}

/** How loud something is that plays for long. */
function LongVolumeRow({ kind, name }: LongVolumeRowProps) {
  const percent = Math.round(volumeStore.use((volumes) => volumes[kind]) * 100);
  return (
    <SettingRow label={name} note={`${percent}%`}>
      <Slider
        label={`${name} 크기`}
        value={percent}
        onChange={(value) => setVolume(kind, value / 100)}
      />
    </SettingRow>
  );
}

function VolumeRow() {
  const percent = Math.round(useSound(uiSound.getVolume) * 100);
  return (
    <SettingRow label="크기" note={`${percent}%`}>
      <Slider
        label="효과음 크기"
        value={percent}
        onChange={(value) => uiSound.setVolume(value / 100)}
        onRelease={() => uiSound.play('volume-change')}
      />
    </SettingRow>
  );
}

function LastSound() {
  const { name, label } = useSound(uiSound.getActivity);
  return (
    <dl className="vk-facts">
      <div>
        <dt>마지막 소리</dt>
        <dd>{name === null ? '아직 없음' : label}</dd>
      </div>
    </dl>
  );
}
