import { second } from '~/base/durations';

import type { SoundGraph } from './sound-graph';
import { wavHead } from './wav-file';

export interface Recording {
  /** How long it is by now. */
  readonly seconds: () => number;
  /** The WAV file; null when nothing was recorded. */
  readonly end: () => Promise<Blob | null>;
}

/** How long the audio thread may take for its last block, in ms. It never answers if it was stopped. */
const lastBlockTime = second;

/** Records the song as its own volume makes it; Flow's volume changes nothing. */
export async function startRecording(graph: SoundGraph): Promise<Recording> {
  const { context, outGain } = graph;
  const processor = await import('./recording-processor?worker&url');
  await context.audioWorklet.addModule(processor.default);
  const tap = new AudioWorkletNode(context, 'vesk-recording', {
    channelCount: 2,
    channelCountMode: 'explicit',
  });
  // Browsers may keep long blobs on the disk.
  const blocks: Blob[] = [];
  const lastBlock = new Promise<void>((resolve) => {
    tap.port.onmessage = ({ data }: MessageEvent<Int16Array<ArrayBuffer> | null>) => {
      if (!data) resolve();
      else if (data.length > 0) blocks.push(new Blob([data]));
    };
  });
  // It gives silence: only what leads to the loudspeakers is asked for sound.
  outGain.connect(tap).connect(context.destination);
  graph.recordings += 1;
  const begun = context.currentTime;

  async function finish(): Promise<Blob | null> {
    tap.port.postMessage('end');
    await Promise.race([lastBlock, new Promise((resolve) => setTimeout(resolve, lastBlockTime))]);
    outGain.disconnect(tap);
    tap.disconnect();
    graph.recordings -= 1;
    if (blocks.length === 0) return null;
    const bytes = blocks.reduce((sum, { size }) => sum + size, 0);
    return new Blob([wavHead(2, context.sampleRate, bytes), ...blocks], { type: 'audio/wav' });
  }
  let file: Promise<Blob | null> | undefined;
  return {
    seconds: () => context.currentTime - begun,
    end: () => (file ??= finish()),
  };
}
