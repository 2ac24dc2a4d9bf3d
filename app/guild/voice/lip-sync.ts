import { volumeStore } from '~/workspace/volumes';

import { publishMouth } from './speech-bubbles';
import type { ServantSpeech, VowelWeights } from './speech-record';
import { cepstralEnvelope, mouthLevel, vowelWeights } from './vowels';

/** A voice that is being played, as loud as the user wants voices to be. */
interface LipSync {
  /** "fake" where nobody can tell how the mouth moves. */
  readonly lipsync: Exclude<ServantSpeech['lipsync'], 'none'>;
  /** The sound can be heard from now on. Never fails. */
  readonly ready: Promise<void>;
  stop(): void;
  /** Lets the voice fall silent over so many ms. */
  fade(ms: number): Promise<void>;
}

const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

const tick = 40;
/** So quiet a mouth has no shape. */
const leastLevel = 0.1;
/** How long the browser may take to let the page sound, in ms. */
const wakingTime = 400;

let output: AudioContext | undefined;

/** Plays an audio element's sound so that the mouth of the servant's character follows it. */
export function attachLipSync(audio: HTMLAudioElement, servantId: string): LipSync {
  try {
    return followVoice(audio, servantId);
  } catch {
    return playPlainly(audio);
  }
}

function followVoice(audio: HTMLAudioElement, servantId: string): LipSync {
  const context = (output ??= new AudioContext());
  const waking = context.state === 'running' ? undefined : context.resume().catch(() => undefined);
  const ready = Promise.race([waking, wait(wakingTime)]).then(() => undefined);

  const analyser = new AnalyserNode(context, { fftSize: 2_048, smoothingTimeConstant: 0.35 });
  const volume = new GainNode(context, { gain: volumeStore.get().voice });
  const source = new MediaElementAudioSourceNode(context, { mediaElement: audio });
  source.connect(analyser).connect(volume).connect(context.destination);
  const stopFollowing = volumeStore.subscribe(() =>
    volume.gain.setTargetAtTime(volumeStore.get().voice, context.currentTime, 0.03),
  );

  const samples = new Float32Array(analyser.fftSize);
  const spectrum = new Float32Array(analyser.frequencyBinCount);
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples);
    const level = mouthLevel(rootMeanSquare(samples));
    if (level < leastLevel) return publishMouth(servantId, rounded(level));
    analyser.getFloatFrequencyData(spectrum);
    const weights = vowelWeights(cepstralEnvelope(spectrum, context.sampleRate));
    publishMouth(servantId, rounded(level), roundedWeights(weights));
  }, tick);

  let fading: Promise<void> | undefined;
  return {
    lipsync: 'level',
    ready,
    stop() {
      clearInterval(timer);
      stopFollowing();
      for (const node of [source, analyser, volume]) node.disconnect();
    },
    fade(ms) {
      fading ??= (() => {
        stopFollowing();
        const { gain } = volume;
        const now = context.currentTime;
        gain.cancelScheduledValues(now);
        gain.setValueAtTime(gain.value, now);
        gain.linearRampToValueAtTime(0, now + ms / 1_000);
        return wait(ms);
      })();
      return fading;
    },
  };
}

const fadingSteps = 8;

/** Where the sound can't be measured. */
function playPlainly(audio: HTMLAudioElement): LipSync {
  audio.volume = volumeStore.get().voice;
  return {
    lipsync: 'fake',
    ready: Promise.resolve(),
    stop() {},
    async fade(ms) {
      const loudness = audio.volume;
      for (let step = 1; step <= fadingSteps; step++) {
        audio.volume = loudness * (1 - step / fadingSteps);
        await wait(ms / fadingSteps);
      }
    },
  };
}

const rootMeanSquare = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);

const rounded = (value: number): number => Math.round(value * 100) / 100;
const roundedWeights = ({ aa, ih, ou, ee, oh }: VowelWeights): VowelWeights => ({
  aa: rounded(aa),
  ih: rounded(ih),
  ou: rounded(ou),
  ee: rounded(ee),
  oh: rounded(oh),
});
