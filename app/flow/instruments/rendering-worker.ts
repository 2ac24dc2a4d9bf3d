import { mulberry32 } from '~/base/seeded-draws';

import { makeGrain } from './grains';
import { renderNote, type RenderingTask } from './render-note';

// Renders one sound after the other beside the page. Each message is a task, each answer its samples.
addEventListener('message', ({ data }: MessageEvent<RenderingTask>) => {
  const samples =
    'grain' in data
      ? makeGrain(mulberry32(data.grain)).d
      : renderNote(data.inst, data.midi, data.sampleRate, data.duty);
  postMessage(samples, { transfer: [samples.buffer] });
});
