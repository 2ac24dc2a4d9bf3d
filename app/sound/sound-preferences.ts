import { fieldsOf } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { soundPackNames } from './pack-names';

/** What the user chose, as it is remembered. */
interface SoundPrefs {
  readonly pack: string;
  /** From 0 to 1. */
  readonly volume: number;
  readonly enabled: boolean;
}

export interface SoundPreferenceOptions extends Partial<SoundPrefs> {
  /** Where the choices are remembered. Without it they are forgotten. */
  readonly preferences?: {
    readonly key?: string;
    readonly storage?: Pick<Storage, 'getItem' | 'setItem'>;
  };
}

/** The user's choices, remembered as soon as one of them changes. */
export interface SoundPreferences {
  getPack(): string;
  setPack(name: string): void;
  getVolume(): number;
  setVolume(volume: number): void;
  isEnabled(): boolean;
  setEnabled(on: boolean): void;
}

/** Given choices go before remembered ones. */
export function createSoundPreferences(options: SoundPreferenceOptions = {}): SoundPreferences {
  const { key = 'ui-sounds:preferences' } = options.preferences ?? {};
  const storage = findStorage(options);
  const saved = readPrefs(storage, key);
  let pack = options.pack ?? saved.pack ?? soundPackNames[0];
  let volume = unitVolume(options.volume ?? saved.volume ?? 1);
  let enabled = options.enabled ?? saved.enabled ?? true;

  const save = () => {
    try {
      storage?.setItem(key, JSON.stringify({ pack, volume, enabled } satisfies SoundPrefs));
    } catch {
      // A full or forbidden storage only means that this device forgets.
    }
  };
  return {
    getPack: () => pack,
    setPack(name) {
      pack = name;
      save();
    },
    getVolume: () => volume,
    setVolume(next) {
      if (Number.isFinite(next)) volume = unitVolume(next);
      save();
    },
    isEnabled: () => enabled,
    setEnabled(on) {
      enabled = on;
      save();
    },
  };
}

const unitVolume = (volume: number): number => (Number.isFinite(volume) ? clamp(volume, 0, 1) : 1);

function findStorage({ preferences }: SoundPreferenceOptions) {
  if (!preferences) return undefined;
  try {
    return preferences.storage ?? globalThis.localStorage;
  } catch {
    return undefined;
  }
}

function readPrefs(
  storage: Pick<Storage, 'getItem'> | undefined,
  key: string,
): Partial<SoundPrefs> {
  try {
    const saved: unknown = JSON.parse(storage?.getItem(key) ?? '{}');
    const { pack, volume, enabled } = fieldsOf(saved);
    return {
      pack: soundPackNames.find((name) => name === pack),
      ...(typeof volume === 'number' && { volume }),
      ...(typeof enabled === 'boolean' && { enabled }),
    };
  } catch {
    return {};
  }
}
