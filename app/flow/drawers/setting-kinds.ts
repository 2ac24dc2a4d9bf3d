import { useCallback, useSyncExternalStore } from 'react';

import { joinStops } from '~/base/join-stops';

import type { Band, BandView } from '../playing/band';
import {
  dialStore,
  labStore,
  pickStore,
  type Dials,
  type LabFlags,
  type StylePick,
} from '../song/device-choices';
import type { SongState } from '../song/song-records';

/** Everything that settings are kept in, and what the band does. */
export interface SettingsNow {
  readonly song: SongState;
  readonly lab: LabFlags;
  readonly dials: Dials;
  readonly pick: StylePick;
  readonly view: BandView;
}

/** Something that a person sets. Screens show what `read` gives and change it by `write` alone. */
export interface Setting<Value> {
  readonly label: string;
  /** What it does, in a few words. */
  readonly help?: string;
  /** Gives the same value as long as nothing changed. */
  readonly read: (now: SettingsNow) => Value;
  readonly write: (band: Band, value: Value) => void;
}

/** A whole number between two ends. */
export interface NumberSetting extends Setting<number> {
  readonly min: number;
  readonly max: number;
}

export interface Choice<Value extends string | number> {
  readonly value: Value;
  readonly label: string;
  readonly help?: string;
}

/** One of a few. */
export interface ChoiceSetting<Value extends string | number> extends Setting<Value> {
  readonly choices: readonly Choice<Value>[];
}

export const settingsNow = ({ song, view }: Band): SettingsNow => ({
  song: song.get(),
  view: view.get(),
  lab: labStore.get(),
  dials: dialStore.get(),
  pick: pickStore.get(),
});

/** For screens: something that follows from settings. It must be the same value as long as they are. */
export function useSettings<Value>(band: Band, read: (now: SettingsNow) => Value): Value {
  const subscribe = useCallback(
    (listener: () => void) => {
      const stores = [band.song, band.view, labStore, dialStore, pickStore];
      const ends = stores.map((store) => store.subscribe(listener));
      return joinStops(ends);
    },
    [band],
  );
  return useSyncExternalStore(subscribe, () => read(settingsNow(band)));
}

export const useSetting = <Value>(band: Band, { read }: Setting<Value>): Value =>
  useSettings(band, read);

type LabKey<Value> = {
  [Key in keyof LabFlags]: LabFlags[Key] extends Value ? Key : never;
}[keyof LabFlags];

/** A switch of what is still being tried out. */
export const labSwitch = (
  key: LabKey<boolean>,
  label: string,
  help?: string,
): Setting<boolean> => ({
  label,
  ...(help !== undefined && { help }),
  read: ({ lab }) => lab[key],
  write: (_, value) => labStore.set((lab) => ({ ...lab, [key]: value })),
});

/** A number that belongs to what is being tried out. */
export const labNumber = (key: LabKey<number>, label: string): NumberSetting => ({
  label,
  min: 0,
  max: 100,
  read: ({ lab }) => lab[key],
  write: (_, value) => labStore.set((lab) => ({ ...lab, [key]: value })),
});
