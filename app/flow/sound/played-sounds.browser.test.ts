import { expect, it } from 'vitest';

import { freezeNote, shapeNote } from './note-shapes';
import { playBuffer } from './note-voice';
import { nameWay, type PlayedSound, type SoundWay } from './played-sounds';
import { noteBuffer } from './rendered-notes';
import { hear, sineBuffer } from './test-graph';

it('tells of all that can be played again, whatever shapes a note', async () => {
  const told: PlayedSound[] = [];
  const way: SoundWay = { k: 'pan', pan: 0.5 };
  await hear(0.1, (graph) => {
    graph.listener = (sound) => told.push(sound);
    const panner = new StereoPannerNode(graph.context);
    nameWay(panner, way);
    const shape = { time: 0, duration: 1, amount: 1, stepLength: 0.25, bpm: 120, has: () => true };
    const shaped = shapeNote(graph, panner, shape);
    const note = noteBuffer(graph, 'tri', 60, true);
    playBuffer(graph, note, 0.05, 1, 0.5, shaped, { duration: 0.2 });
    freezeNote(graph, note, 0.05, 1, 0.2, panner);
    playBuffer(graph, sineBuffer(0.1, 440), 0, 1, 1, panner);
    playBuffer(graph, note, 0, 1, 1, new GainNode(graph.context));
  });
  const sample = ['n', 'tri', 60, 1, 0.25];
  expect(told).toEqual([
    { kind: 'v', time: 0.05, sample, way, rate: 1, gain: 0.5, offset: 0, duration: 0.2 },
    { kind: 'frz', time: 0.05, sample, way, rate: 1, gain: 0.2 },
  ]);
});
