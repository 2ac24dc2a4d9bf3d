import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';

import type { HandMove } from './scratch-processor';
import type { SoundGraph } from './sound-graph';

/**
 * Puts the record that can be scratched into the mix, or takes it out. To be called when the sound begins and
 * when the person decides otherwise.
 */
export async function scratchPlug(graph: SoundGraph, isWanted: boolean): Promise<void> {
  const { context, scratch, tone, stereo } = graph;
  if (scratch.isWanted === isWanted) return;
  scratch.isWanted = isWanted;
  if (!isWanted) {
    if (!scratch.record) return;
    tone.disconnect(scratch.record);
    scratch.record.disconnect();
    scratch.record.port.close();
    scratch.record = null;
    tone.connect(stereo);
    return;
  }
  try {
    const processor = await import('./scratch-processor?worker&url');
    await context.audioWorklet.addModule(processor.default);
  } catch (error) {
    scratch.isWanted = false;
    appLog('warn', 'Flow', `스크래치 워클릿을 못 올렸다 — ${errorText(error)}`);
    return;
  }
  // Meanwhile the person may have changed their mind, once or twice.
  if (!scratch.isWanted || scratch.record || context.state === 'closed') return;
  scratch.record = new AudioWorkletNode(context, 'vk-scratch', { outputChannelCount: [2] });
  tone.disconnect(stereo);
  tone.connect(scratch.record).connect(stereo);
}

/** Lays a hand on the record, turns it or lets it go. Without a record nothing happens. */
export const moveRecord = ({ scratch }: SoundGraph, move: HandMove): void =>
  scratch.record?.port.postMessage(move);
