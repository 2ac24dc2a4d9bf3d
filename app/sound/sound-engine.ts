import { clamp } from '~/base/numbers';
import { whenIdle } from '~/base/page-life';

import { renderCuePcm } from './cue-samples';
import { soundCues } from './cues';
import { soundPackNames } from './pack-names';
import {
  createSoundPreferences,
  type SoundPreferenceOptions,
  type SoundPreferences,
} from './sound-preferences';
import { glideTo, startVoice, type Voice } from './sound-voice';
import { voiceCue, type VoicePlan } from './voice-plan';

/** A cue that was started. */
export interface CuePlayback {
  stop(): void;
  /** Settles when nothing of it is heard any more. */
  readonly ended: Promise<void>;
}

export interface PlayOptions {
  /** Whether it repeats until it is stopped. Cues know this themselves. */
  readonly loop?: boolean;
  /** What happens while the cue is still heard: usually a loop goes on, and others begin again. */
  readonly retrigger?: 'restart' | 'ignore' | 'overlap';
  /** How long after its last start the cue may not start again. */
  readonly cooldownMs?: number;
  readonly playbackRate?: number;
  /** From 0 to 1. Cues know themselves how loud they should be. */
  readonly volume?: number;
}

interface SoundEngineOptions extends SoundPreferenceOptions {
  /** How many cues are heard at once. */
  readonly maxVoices?: number;
  /** An output of the caller's own, which the engine never closes. */
  readonly context?: AudioContext;
  /** Holds for every cue in place of `cueCooldowns`. */
  readonly cooldownMs?: number;
}

export interface SoundEngine extends SoundPreferences {
  /** Null when there is nothing to hear. Fails for a cue that does not exist. */
  play(cue: string, options?: PlayOptions): CuePlayback | null;
  /** Computes cues before they are first played, without holding up the page. */
  preload(cues?: readonly string[], options?: { readonly signal?: AbortSignal }): Promise<void>;
  /** Starts the output, which browsers allow after a gesture of the user. Tells whether it runs. */
  unlock(): Promise<boolean>;
  stopAll(): void;
  destroy(): Promise<void>;
}

/** In milliseconds, for cues that come in swarms. */
const cueCooldowns: ReadonlyMap<string, number> = new Map([
  ['hover', 60],
  ['focus', 80],
  ['progress-step', 80],
  ['volume-change', 60],
]);

/** How long after the last sound the output sleeps, in ms. Even a silent one keeps a processor busy. */
const restAfter = 2_000;

interface Playback extends Pick<PlayOptions, 'playbackRate' | 'volume'> {
  readonly cue: string;
  readonly loop: boolean;
  readonly handle: CuePlayback;
  readonly tellEnded: () => void;
  isStopped: boolean;
  voice: Voice | null;
}

/** Plays cues as the user chose to hear them. The output is opened when it is first needed. */
export function createSoundEngine(options: SoundEngineOptions = {}): SoundEngine {
  const choices = createSoundPreferences(options);
  const maxVoices = Math.round(within(1, 32, options.maxVoices) ?? 8);
  const buffers = new Map<string, AudioBuffer>();
  /** In the order in which they were started. */
  const live = new Set<Playback>();
  /** The playback that the next start of its cue meets. */
  const current = new Map<string, Playback>();
  const lastStarts = new Map<string, number>();
  let context = options.context;
  let master: GainNode | undefined;
  let resting: ReturnType<typeof setTimeout> | undefined;

  function openContext(): AudioContext | undefined {
    if (context || typeof AudioContext !== 'function') return context;
    context = new AudioContext({ latencyHint: 'interactive' });
    // Browsers also start it by themselves, at a gesture of the user.
    context.addEventListener('statechange', restSoon);
    return context;
  }

  function restSoon(): void {
    clearTimeout(resting);
    if (!context || context === options.context || !isRunning(context)) return;
    const output = context;
    resting = setTimeout(() => live.size === 0 && void output.suspend(), restAfter);
  }

  function openMaster(output: AudioContext): GainNode {
    if (!master) {
      master = new GainNode(output, { gain: choices.getVolume() });
      master.connect(output.destination);
    }
    return master;
  }

  function bufferOf(plan: VoicePlan, { sampleRate }: AudioContext): AudioBuffer {
    const key = `${plan.pack}:${plan.cue}:${sampleRate}`;
    const known = buffers.get(key);
    if (known) return known;
    const { left, right } = renderCuePcm(plan, sampleRate);
    const buffer = new AudioBuffer({ numberOfChannels: 2, length: left.length, sampleRate });
    buffer.copyToChannel(left, 0);
    buffer.copyToChannel(right, 1);
    buffers.set(key, buffer);
    return buffer;
  }

  /** Lets the playback be heard in the current pack. False where there is no output. */
  function sound(playback: Playback): boolean {
    const output = openContext();
    if (!output) return false;
    const plan = voiceCue(choices.getPack(), playback.cue);
    const buffer = bufferOf(plan, output);
    // Also while it seems to run: it may be about to sleep.
    output.resume().catch(() => undefined);
    const voice = startVoice(openMaster(output), {
      buffer,
      loop: playback.loop,
      playbackRate: within(0.25, 4, playback.playbackRate) ?? 1,
      volume: within(0, 1, playback.volume) ?? plan.defaultVolume,
      delayed: makeRoom(),
      onEnded: () => playback.voice === voice && finish(playback),
    });
    playback.voice = voice;
    return true;
  }

  /** Stops the oldest sound, a loop only when there is nothing else, if no more may be heard. */
  function makeRoom(): boolean {
    const heard = [...live].filter(({ voice, isStopped }) => voice && !isStopped);
    const oldest = heard.find(({ loop }) => !loop) ?? heard[0];
    if (!oldest || heard.length < maxVoices) return false;
    stop(oldest);
    return true;
  }

  function stop(playback: Playback): void {
    if (playback.isStopped) return;
    playback.isStopped = true;
    giveWay(playback);
    if (playback.voice) playback.voice.fade();
    else finish(playback);
  }

  function finish(playback: Playback): void {
    playback.voice = null;
    live.delete(playback);
    if (live.size === 0) restSoon();
    giveWay(playback);
    playback.tellEnded();
  }

  function giveWay(playback: Playback): void {
    if (current.get(playback.cue) === playback) current.delete(playback.cue);
  }

  const stopAll = () => [...live].forEach((playback) => stop(playback));

  return {
    ...choices,
    stopAll,

    play(cue, how = {}) {
      if (!choices.isEnabled()) return null;
      const plan = voiceCue(choices.getPack(), cue);
      const { loop = plan.loop, retrigger = loop ? 'ignore' : 'restart' } = how;
      const cooldown =
        within(0, 10_000, how.cooldownMs ?? options.cooldownMs) ?? cueCooldowns.get(cue) ?? 0;
      const now = performance.now();
      const earlier = current.get(cue);
      if (now - (lastStarts.get(cue) ?? -Infinity) < cooldown) return earlier?.handle ?? null;
      if (earlier && retrigger === 'ignore') return earlier.handle;
      if (earlier && retrigger === 'restart') stop(earlier);

      const playback = createPlayback(cue, loop, how, stop);
      live.add(playback);
      if (retrigger !== 'overlap') current.set(cue, playback);
      if (!sound(playback)) {
        finish(playback);
        return null;
      }
      lastStarts.set(cue, now);
      return playback.handle;
    },

    async preload(cues = soundCues.map(({ name }) => name), { signal } = {}) {
      const output = openContext();
      if (!output) return;
      for (const cue of cues) {
        if (signal?.aborted) return;
        await new Promise<void>((resolve) => void whenIdle(resolve, 200));
        if (signal?.aborted || context !== output) return;
        bufferOf(voiceCue(choices.getPack(), cue), output);
      }
    },

    async unlock() {
      try {
        const output = openContext();
        if (output && !isRunning(output)) await output.resume();
        return output !== undefined && isRunning(output);
      } catch {
        return false;
      }
    },

    setPack(name) {
      if (name === choices.getPack()) return;
      choices.setPack(name);
      const isKnown = soundPackNames.some((known) => known === name);
      // Loops go on in the new pack; everything else is over soon.
      for (const playback of [...live]) {
        if (!playback.loop || playback.isStopped || !playback.voice) continue;
        playback.voice.fade();
        playback.voice = null;
        if (!isKnown || !sound(playback)) finish(playback);
      }
    },

    setVolume(volume) {
      choices.setVolume(volume);
      if (master) glideTo(master, choices.getVolume(), 0.02);
    },

    setEnabled(on) {
      choices.setEnabled(on);
      if (!on) stopAll();
    },

    async destroy() {
      stopAll();
      for (const playback of [...live]) finish(playback);
      buffers.clear();
      master?.disconnect();
      master = undefined;
      clearTimeout(resting);
      const closing = context;
      context = undefined;
      if (closing !== options.context) await closing?.close();
    },
  };
}

function createPlayback(
  cue: string,
  loop: boolean,
  { playbackRate, volume }: PlayOptions,
  stop: (playback: Playback) => void,
): Playback {
  let tellEnded = () => {};
  const ended = new Promise<void>((resolve) => {
    tellEnded = resolve;
  });
  const playback: Playback = {
    cue,
    loop,
    playbackRate,
    volume,
    handle: { stop: () => stop(playback), ended },
    tellEnded,
    isStopped: false,
    voice: null,
  };
  return playback;
}

const isRunning = ({ state }: AudioContext): boolean => state === 'running';

/** The nearest number between both; nothing for what is no number. */
function within(least: number, most: number, value: number | undefined): number | undefined {
  if (value === undefined || !Number.isFinite(value)) return undefined;
  return clamp(value, least, most);
}
