import { lazyScreen } from '~/ui/lazy-screen';
import { uiSound, useSound } from '~/sound/ui-sound';

import { RailTag } from './rail-tag';

const SoundPopover = lazyScreen(() => import('./sound-popover').then((file) => file.SoundPopover));

const volume = (): number => (uiSound.isEnabled() ? uiSound.getVolume() : 0);

/** One step of the wheel is a twentieth of the way. */
function turnVolume(up: boolean): void {
  if (!up && !uiSound.isEnabled()) return;
  uiSound.setVolume((Math.round(volume() * 20) + (up ? 1 : -1)) / 20);
  if (up) uiSound.setEnabled(true);
}

/** How loud the application is. */
export function SoundTag() {
  const percent = Math.round(useSound(volume) * 100);
  return (
    <RailTag
      tag="VOL"
      label={percent === 0 ? '소리 — 효과음 꺼짐' : `소리 — 효과음 ${percent}%`}
      icon={percent === 0 ? 'speakerOff' : 'speaker'}
      title="소리"
      meter={percent}
      className={percent === 0 ? 'is-muted' : undefined}
      onWheel={turnVolume}
    >
      <SoundPopover />
    </RailTag>
  );
}
