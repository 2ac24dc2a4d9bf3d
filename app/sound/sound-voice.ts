/** One sound that is heard now. */
export interface Voice {
  /** Stops it at once, yet without a click. */
  fade(): void;
}

interface VoiceSettings {
  readonly buffer: AudioBuffer;
  readonly loop: boolean;
  readonly playbackRate: number;
  readonly volume: number;
  /** It takes the place of a voice that fades now, and begins when that one is silent. */
  readonly delayed: boolean;
  readonly onEnded: () => void;
}

/** Seconds. */
const fadeTime = 0.015;
const silentAfter = 0.018;

export function startVoice(output: AudioNode, settings: VoiceSettings): Voice {
  const { context } = output;
  const { buffer, loop, playbackRate, volume, delayed, onEnded } = settings;
  const source = new AudioBufferSourceNode(context, { buffer, loop, playbackRate });
  const gain = new GainNode(context, { gain: volume });
  source.connect(gain).connect(output);
  source.addEventListener('ended', () => {
    source.disconnect();
    gain.disconnect();
    onEnded();
  });
  source.start(delayed ? context.currentTime + silentAfter : 0);

  let isFading = false;
  return {
    fade() {
      if (isFading) return;
      isFading = true;
      try {
        glideTo(gain, 0, fadeTime);
        source.stop(context.currentTime + silentAfter);
      } catch {
        // An output that was taken away is silent already.
      }
    },
  };
}

/** Changes how loud it is from where it stands, in so many seconds. */
export function glideTo({ gain, context }: GainNode, volume: number, seconds: number): void {
  const now = context.currentTime;
  gain.cancelScheduledValues(now);
  gain.setValueAtTime(gain.value, now);
  gain.linearRampToValueAtTime(volume, now + seconds);
}
