import { lazyScreen } from '~/ui/lazy-screen';
import { setVolume, volumeStore } from '~/workspace/volumes';

import { RailTag } from './rail-tag';

const SoundPopover = lazyScreen(() => import('./sound-popover').then((file) => file.SoundPopover));

/** One step of the wheel is a twentieth of the way. */
const turnVolume = (up: boolean): void =>
  setVolume('flow', (Math.round(volumeStore.get().flow * 20) + (up ? 1 : -1)) / 20);

/** How loud Flow plays; behind it, all other volumes. */
export function SoundTag() {
  const percent = Math.round(volumeStore.use(({ flow }) => flow) * 100);
  return (
    <RailTag
      tag="VOL"
      label={percent === 0 ? '소리 — Flow 꺼짐' : `소리 — Flow ${percent}%`}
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
