import { expect, it } from 'vitest';

import { freezeNote, sagNote, shapeNote } from './note-shapes';
import { keepVoice, playBuffer, stopUnstarted } from './note-voice';
import type { SoundGraph } from './sound-graph';
import { hear, loudness, sineBuffer, strength } from './test-graph';

/** The tape's delay and the compressor's. */
const late = 0.018;

it('plays a note at its time, or at once when that has passed', async () => {
  const play = (graph: SoundGraph) =>
    playBuffer(graph, sineBuffer(1, 440), 0.3, 2, 1, graph.master, { duration: 0.2 });
  const planned = (await hear(1, play)).left;
  expect(loudness(planned, 0, 0.3 + late - 0.005)).toBeLessThan(0.0001);
  expect(strength(planned, 880, 0.3 + late, 0.5)).toBeGreaterThan(0.05);
  expect(loudness(planned, 0.51 + late, 1)).toBeLessThan(0.0001);
  const missed = (await hear(1, () => undefined, { 0.6: play })).left;
  expect(loudness(missed, 0.6 + late, 0.78)).toBeCloseTo(loudness(planned, 0.3 + late, 0.48), 2);
});

it('slides in from another pitch, and bends down when it sags', async () => {
  const { left } = await hear(2, (graph) => {
    const glide = { glide: 2, duration: 0.5 };
    playBuffer(graph, sineBuffer(1, 440), 0, 1, 1, graph.master, glide);
    const note = { time: 1, duration: 0.8, amount: 1, stepLength: 0.25 };
    const fading = shapeNote(graph, graph.master, {
      ...note,
      has: (effect) => effect === 'sag',
      bpm: 120,
    });
    const { source } = playBuffer(graph, sineBuffer(1, 440), 1, 1, 1, fading);
    sagNote(source, { ...note, rate: 1 });
  });
  expect(strength(left, 800, 0.01, 0.05)).toBeGreaterThan(strength(left, 440, 0.01, 0.05));
  expect(strength(left, 440, 0.2, 0.4)).toBeGreaterThan(10 * strength(left, 800, 0.2, 0.4));
  expect(strength(left, 440, 1.02, 1.2)).toBeGreaterThan(10 * strength(left, 405, 1.02, 1.2));
  expect(strength(left, 405, 1.3, 1.45)).toBeGreaterThan(strength(left, 440, 1.3, 1.45));
  expect(loudness(left, 1.6, 1.9)).toBeLessThan(0.0001);
});

it('lets the oldest notes go when too many sound, but no drone', async () => {
  const { left } = await hear(
    2,
    (graph) => {
      const drone = new OscillatorNode(graph.context, { frequency: 300 });
      const gain = new GainNode(graph.context, { gain: 0.05 });
      drone.connect(gain).connect(graph.master);
      drone.start();
      keepVoice(graph, drone, gain, 0);
      playBuffer(graph, sineBuffer(2, 500, 0.05), 0, 1, 1, graph.master);
      for (let more = 0; more < 39; more += 1) {
        playBuffer(graph, sineBuffer(2, 700, 0), 0, 1, 1, graph.master);
      }
    },
    { 1: (graph) => void playBuffer(graph, sineBuffer(1, 900, 0.05), 1, 1, 1, graph.master) },
  );
  expect(strength(left, 500, 0.5, 1)).toBeGreaterThan(0.02);
  expect(strength(left, 500, 1.2, 1.9)).toBeLessThan(0.001);
  expect(strength(left, 300, 1.2, 1.9)).toBeGreaterThan(0.02);
  expect(strength(left, 900, 1.2, 1.9)).toBeGreaterThan(0.02);
});

it('stops all that has not begun, whatever makes it, and lets the rest ring out', async () => {
  const { left } = await hear(
    2.5,
    (graph) => {
      playBuffer(graph, sineBuffer(1, 300), 0.4, 1, 1, graph.master);
      playBuffer(graph, sineBuffer(1, 500), 0.6, 1, 1, graph.master);
      freezeNote(graph, sineBuffer(1, 700), 0.6, 1, 1, graph.master);
      const bass = new OscillatorNode(graph.context, { frequency: 900 });
      const gain = new GainNode(graph.context, { gain: 0.2 });
      bass.connect(gain).connect(graph.master);
      bass.start(0.6);
      keepVoice(graph, bass, gain, 0.6);
    },
    { 0.5: (graph) => stopUnstarted(graph) },
  );
  expect(strength(left, 300, 0.6, 1.3)).toBeGreaterThan(0.05);
  for (const hz of [500, 700, 900]) expect(strength(left, hz, 0.6, 2.4)).toBeLessThan(0.0005);
  expect(loudness(left, 1.5, 2.5)).toBeLessThan(0.0001);
});
