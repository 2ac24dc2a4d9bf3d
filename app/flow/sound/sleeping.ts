import type { SoundGraph } from './sound-graph';

/** Between two looks, in ms. The longest echo takes 1.9 s to return. */
const lookTime = 500;
const quietLooks = 5;
/** Below this nobody hears anything. */
const silent = 0.0001;

/**
 * Lets the audio thread sleep once the last echo has faded, since even a silent graph keeps a processor busy.
 * To be called when playing stops, and after a sound while it is stopped.
 */
export function sleepWhenSilent(graph: SoundGraph): void {
  const { context, stereo, voices } = graph;
  if (!(context instanceof AudioContext) || graph.stopWaiting) return;
  // Long enough to hear all that passed since the last look.
  const ear = new AnalyserNode(context, { fftSize: 32_768 });
  const heard = new Float32Array(ear.fftSize);
  stereo.connect(ear);
  let quiet = 0;
  const looks = setInterval(() => {
    ear.getFloatTimeDomainData(heard);
    const isQuiet = voices.size === 0 && heard.every((value) => Math.abs(value) < silent);
    quiet = isQuiet && graph.recordings === 0 ? quiet + 1 : 0;
    if (quiet < quietLooks) return;
    graph.stopWaiting?.();
    void context.suspend();
  }, lookTime);
  graph.stopWaiting = () => {
    clearInterval(looks);
    stereo.disconnect(ear);
    graph.stopWaiting = null;
  };
}

/** To be called before anything sounds. */
export async function wakeSound(graph: SoundGraph): Promise<void> {
  graph.stopWaiting?.();
  if (!(graph.context instanceof AudioContext)) return;
  // A context that is closed meanwhile refuses. Whoever makes the next sound asks again.
  await graph.context.resume().catch(() => undefined);
}
