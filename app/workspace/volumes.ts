import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { createStore } from '~/base/store';

/** How loud what plays for long is, each from 0 to 1: Flow's music and the servants' voices. */
export interface Volumes {
  readonly flow: number;
  readonly voice: number;
}

const key = 'vesk-volumes';
const usual: Volumes = { flow: 1, voice: 1 };
const share = (value: number) => clamp(value, 0, 1);

function readVolumes(saved: unknown): Volumes {
  const { flow, voice } = fieldsOf(saved);
  return {
    flow: share(numberOr(flow, usual.flow)),
    voice: share(numberOr(voice, usual.voice)),
  };
}

/** The same in all windows. */
export const volumeStore = createStore<Volumes>(usual, { key, restore: readVolumes });

export const setVolume = (kind: keyof Volumes, volume: number): void =>
  takeOver({ ...volumeStore.get(), [kind]: share(volume) });

const takeOver = (next: Volumes): void =>
  volumeStore.set((volumes) =>
    volumes.flow === next.flow && volumes.voice === next.voice ? volumes : next,
  );

/** Follows what other windows set. */
export function startVolumes(): () => void {
  const follow = (event: StorageEvent) => {
    if (event.key !== key || event.newValue === null) return;
    try {
      takeOver(readVolumes(JSON.parse(event.newValue)));
    } catch {
      // Something else wrote there; this window's volumes hold.
    }
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}
