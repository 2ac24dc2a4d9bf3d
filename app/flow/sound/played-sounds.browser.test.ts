import { expect, it } from 'vitest';

import { freezeNote, shapeNote } from './note-shapes';
import { voice } from './note-voice';
import { nameWay, type PlayedSound, type SoundWay } from './played-sounds';
import { noteBuf } from './rendered-notes';
import { hear, sineBuffer } from './test-graph';

it('tells of all that can be played again, whatever shapes a note', async () => {
  const told: PlayedSound[] = [];
  const way: SoundWay = { k: 'pan', pan: 0.5 };
  await hear(0.1, (graph) => {
    graph.listener = (sound) => told.push(sound);
    const panner = new StereoPannerNode(graph.context);
    nameWay(panner, way);
    const shape = { time: 0, duration: 1, amount: 1, stepDur: 0.25, bpm: 120, has: () => true };
    const shaped = shapeNote(graph, panner, shape);
    const note = noteBuf(graph, 'tri', 60, true);
    voice(graph, note, 0.05, 1, 0.5, shaped, { duration: 0.2 });
    freezeNote(graph, note, 0.05, 1, 0.2, panner);
    voice(graph, sineBuffer(0.1, 440), 0, 1, 1, panner);
    voice(graph, note, 0, 1, 1, new GainNode(graph.context));
  });
  const sample = ['n', 'tri', 60, 1, 0.25];
  expect(told).toEqual([
    { k: 'v', t: 0.05, sample, way, rate: 1, gain: 0.5, offset: 0, duration: 0.2 },
    { k: 'frz', t: 0.05, sample, way, rate: 1, gain: 0.2 },
  ]);
});
