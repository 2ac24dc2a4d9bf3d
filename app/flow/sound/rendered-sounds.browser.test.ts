import { expect, it, onTestFinished } from 'vitest';

import { buildBank, grainHz, grainOf } from './grain-bank';
import { bufferOf, noteBuffer, renderAhead } from './rendered-notes';
import { closeSound, makeSoundGraph, type SoundGraph } from './sound-graph';

function startGraph(sampleRate = 48_000): SoundGraph {
  const context = new OfflineAudioContext(2, 1, sampleRate);
  const graph = makeSoundGraph({ context, random: Math.random, isTouch: true });
  onTestFinished(() => closeSound(graph));
  return graph;
}

const samplesOf = (buffer: AudioBuffer): number[] => [...buffer.getChannelData(0)];

it('renders notes ahead as they would be rendered on the spot', async () => {
  const [ahead, spot] = [startGraph(), startGraph()];
  const wish = { inst: 'tri', midi: 60, reversed: false, duty: 0.25 };
  const replaced = renderAhead(
    ahead,
    Array.from({ length: 80 }, (_, i) => ({ ...wish, inst: 'piano', midi: 21 + i })),
  );
  await renderAhead(ahead, [wish, { ...wish, reversed: true }, wish]);
  await replaced;
  expect(ahead.notes.kept.size).toBeLessThan(10);
  for (const reversed of [false, true]) {
    const known = new Set(ahead.notes.kept.values());
    const note = noteBuffer(ahead, 'tri', 60, reversed);
    expect(known).toContain(note);
    expect(samplesOf(note)).toEqual(samplesOf(noteBuffer(spot, 'tri', 60, reversed)));
  }
  expect(samplesOf(noteBuffer(spot, 'tri', 60, true)).toReversed()).toEqual(
    samplesOf(noteBuffer(spot, 'tri', 60, false)),
  );
});

it('keeps the notes that were used last, and as many as there is room for', () => {
  const graph = startGraph();
  const first = noteBuffer(graph, 'bowl', 40, false);
  expect(noteBuffer(graph, 'bowl', 40, false, 0.5)).toBe(first);
  expect(noteBuffer(graph, 'square', 40, false, 0.5)).not.toBe(
    noteBuffer(graph, 'square', 40, false),
  );
  // A bowl takes 1.1 MB.
  const unused = noteBuffer(graph, 'bowl', 41, false);
  for (let midi = 42; midi < 80; midi += 1) {
    noteBuffer(graph, 'bowl', midi, false);
    expect(noteBuffer(graph, 'bowl', 40, false)).toBe(first);
  }
  expect(graph.notes.bytes).toBeLessThanOrEqual(40 * 2 ** 20);
  expect(noteBuffer(graph, 'bowl', 41, false)).not.toBe(unused);
});

it('gives a song number the same grains on every device, made ahead or on the spot', async () => {
  const [ahead, spot] = [startGraph(48_000), startGraph(44_100)];
  void buildBank(ahead, 'another');
  await buildBank(ahead, 'abc123');
  void buildBank(spot, 'abc123');
  for (const index of [0, 50, 95]) {
    const [one, other] = [grainOf(ahead, index, false), grainOf(spot, index, false)];
    expect(one.duration).toBe(other.duration);
    expect(samplesOf(one)).toEqual(samplesOf(other));
    expect(samplesOf(grainOf(spot, index, true))).toEqual(samplesOf(one).toReversed());
    expect(grainHz(ahead, index)).toBe(grainHz(spot, index));
  }
});

it('hands no sample on that is no number, since filters would never sound again', () => {
  const samples = Float32Array.of(0.5, Number.NaN, -0.5, Infinity);
  expect(samplesOf(bufferOf(samples, 8000))).toEqual([0.5, 0, -0.5, 0]);
});
