import { useSyncExternalStore } from 'react';

import { clamp } from '~/base/numbers';

import { cueLabel } from './cue-label';
import type { CuePlayback, PlayOptions, SoundEngine } from './sound-engine';
import { createSoundPreferences, type SoundPreferences } from './sound-preferences';

/** The cue that was heard last; another record for each. */
interface SoundActivity {
  readonly name: string | null;
  readonly label: string;
  readonly sequence: number;
}

/** What is heard most, computed as soon as the user first touches the page. */
const prewarmCues =
  `snap drop reorder delete expand progress-step seek notification check play pause
  volume-change skip-next skip-previous toggle-on toggle-off open close select back forward undo redo
  copy paste`.split(/\s+/);

const preferences = { key: 'vesk-ui-sfx' };

/** The choices alone, until the engine arrives and takes them over. */
let choices: SoundPreferences = createSoundPreferences({ preferences });
let engine: SoundEngine | undefined;
let arrival: Promise<SoundEngine | undefined> | undefined;
let activity: SoundActivity = { name: null, label: '', sequence: 0 };
const listeners = new Set<() => void>();

const tellListeners = () => [...listeners].forEach((listener) => listener());

/** Fetches what makes the sounds, a download of its own. Without it the application is silent. */
export function loadSounds(): Promise<SoundEngine | undefined> {
  arrival ??= import('./sound-engine').then(
    ({ createSoundEngine }) => {
      engine = createSoundEngine({
        pack: choices.getPack(),
        volume: choices.getVolume(),
        enabled: choices.isEnabled(),
        preferences,
      });
      choices = engine;
      return engine;
    },
    () => {
      arrival = undefined;
      return undefined;
    },
  );
  return arrival;
}

/** The sounds of the interface. Music and voices have ways of their own. */
export const uiSound = {
  /** Null when nothing is heard, for whatever reason. */
  play(cue: string, options?: PlayOptions): CuePlayback | null {
    const playback = tryToPlay(cue, options);
    if (playback) uiSound.report(cue, cueLabel(cue));
    return playback;
  },

  /** Tells the screens, and the click that is under way, that something was heard. */
  report(name: string, label = name): void {
    activity = { name, label, sequence: activity.sequence + 1 };
    tellListeners();
  },

  /** Computes the most common cues. Takes a gesture of the user. */
  async prewarm(): Promise<void> {
    if (!choices.isEnabled()) return;
    const sounds = await loadSounds();
    if (await sounds?.unlock()) await sounds?.preload(prewarmCues);
  },

  isEnabled: (): boolean => choices.isEnabled(),
  setEnabled(on: boolean): void {
    if (on === choices.isEnabled()) return;
    choices.setEnabled(on);
    tellListeners();
    if (on) void greet();
  },
  toggle: (): void => uiSound.setEnabled(!choices.isEnabled()),

  getPack: (): string => choices.getPack(),
  setPack(name: string): void {
    if (name === choices.getPack()) return;
    choices.setPack(name);
    tellListeners();
    uiSound.play('select');
  },

  getVolume: (): number => choices.getVolume(),
  setVolume(volume: number): void {
    const held = clamp(volume, 0, 1);
    if (held === choices.getVolume()) return;
    choices.setVolume(held);
    tellListeners();
  },

  getActivity: (): SoundActivity => activity,
  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
};

/** For screens: something that `uiSound` tells, followed live. */
export const useSound = <Value>(read: () => Value): Value =>
  useSyncExternalStore(uiSound.subscribe, read);

function tryToPlay(cue: string, options?: PlayOptions): CuePlayback | null {
  try {
    return engine?.play(cue, options) ?? null;
  } catch {
    return null;
  }
}

async function greet(): Promise<void> {
  const sounds = await loadSounds();
  if ((await sounds?.unlock()) && choices.isEnabled()) uiSound.play('toggle-on');
}
