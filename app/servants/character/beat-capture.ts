import { fieldsOf, numberOr } from '~/base/fields';
import { askHost, servantHost } from '~/base/servant-door';

import { BeatTracker } from './beat-tracker';

export interface BeatCapture {
  readonly rhythm: BeatTracker;
  stop(): void;
}

const missing = '데스크톱 앱에서만 음악을 들을 수 있어요.';
const unheard = '컴퓨터 소리를 받지 못했어요.';
const isLinux = () => /linux/i.test(navigator.userAgent);

/**
 * Listens to the computer's sound, for which the browser asks the user. `onEnd` hears when that ends by itself:
 * the user stops sharing it, or another window begins to listen.
 */
export async function startBeatCapture(onEnd: () => void): Promise<BeatCapture> {
  const rhythm = new BeatTracker();
  const cleanups: (() => void)[] = [];
  let hasEnded = false;
  const cleanUp = () => {
    hasEnded = true;
    for (const clean of cleanups.splice(0).toReversed()) clean();
  };
  const endByItself = () => {
    if (hasEnded) return;
    cleanUp();
    onEnd();
  };
  const tellHost = () => void askHost('beat.stop').catch(() => undefined);

  try {
    const answer = await askHost('beat.authorize', {}, { missing });
    const generation = numberOr(fieldsOf(answer).generation, -1);
    const stopEvents = servantHost()?.onEvent(({ event, payload }) => {
      // What this capture itself has set off, or one before it.
      const isOlder = numberOr(fieldsOf(payload).generation, Infinity) <= generation;
      if (event === 'beat.stop' && !isOlder) endByItself();
    });
    if (stopEvents) cleanups.push(stopEvents);

    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
    const endTracks = () => stream.getTracks().forEach((track) => track.stop());
    if (hasEnded) {
      endTracks();
      throw new Error('음악 듣기가 중간에 끊겼어요.');
    }
    cleanups.push(endTracks);
    for (const track of stream.getVideoTracks()) {
      track.stop();
      stream.removeTrack(track);
    }
    const [sound] = stream.getAudioTracks();
    if (!sound) {
      const advice = isLinux() ? ' 리눅스에서는 탭을 고르고 소리도 함께 공유해 주세요.' : '';
      throw new Error(unheard + advice);
    }
    sound.addEventListener('ended', endByItself);
    cleanups.push(listen(stream, rhythm));
  } catch (error) {
    cleanUp();
    tellHost();
    // What browsers say is English.
    if (!(error instanceof DOMException)) throw error;
    const isRefused = error.name === 'NotAllowedError';
    throw new Error(isRefused ? '컴퓨터 소리 연결이 거부됐어요.' : unheard, { cause: error });
  }
  return {
    rhythm,
    stop() {
      if (hasEnded) return;
      cleanUp();
      tellHost();
    },
  };
}

/** Tells the tracker 50 times a second how the sound changes. Nobody hears it a second time. */
function listen(stream: MediaStream, rhythm: BeatTracker): () => void {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: 2_048, smoothingTimeConstant: 0 });
  const source = new MediaStreamAudioSourceNode(context, { mediaStream: stream });
  source
    .connect(analyser)
    .connect(new GainNode(context, { gain: 0 }))
    .connect(context.destination);
  void context.resume();

  const readFlux = fluxReader(analyser, context.sampleRate);
  const samples = new Float32Array(analyser.fftSize);
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples);
    const power = samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length;
    rhythm.push(readFlux(), Math.sqrt(power), performance.now() / 1_000);
  }, 20);
  return () => {
    clearInterval(timer);
    context.close().catch(() => undefined);
  };
}

/** How much louder the tones up to 4 kHz have become since the last call; low ones count double. */
function fluxReader(analyser: AnalyserNode, sampleRate: number): () => number {
  const volumes = new Float32Array(analyser.frequencyBinCount);
  const count = Math.min(volumes.length, Math.ceil(4_000 / (sampleRate / analyser.fftSize)));
  const before = new Float32Array(count);
  return () => {
    analyser.getFloatFrequencyData(volumes);
    let flux = 0;
    for (let bin = 0; bin < count; bin++) {
      const volume = Math.log(1 + 100 * 10 ** (Math.max(-140, volumes[bin] ?? -140) / 20));
      const rise = Math.max(0, volume - (before[bin] ?? 0));
      flux += bin < count / 4 ? 2 * rise : rise;
      before[bin] = volume;
    }
    return flux / count;
  };
}
