import { expect, it } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { playBuffer } from './note-voice';
import { moveRecord, scratchPlug } from './scratch-plug';
import { makeSoundGraph, type SoundGraph } from './sound-graph';
import { loudness, sineBuffer } from './test-graph';

/** Renders two seconds of a tone. After one, `act` may do something. */
async function hear(
  prepare: (graph: SoundGraph) => Promise<unknown>,
  act: (graph: SoundGraph) => Promise<unknown>,
) {
  const context = new OfflineAudioContext(2, 2 * 48_000, 48_000);
  const graph = makeSoundGraph({ context, random: mulberry32(1), isTouch: true });
  await prepare(graph);
  playBuffer(graph, sineBuffer(2, 440), 0, 1, 1, graph.master);
  void context.suspend(1).then(async () => {
    await act(graph);
    // The audio thread hears of it a little later.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return context.resume();
  });
  const samples = (await context.startRendering()).getChannelData(0);
  return { before: loudness(samples, 0.5, 1), after: loudness(samples, 1.5, 2) };
}

it('changes nothing until a hand holds the record still, and nothing once it is gone', async () => {
  const nothing = () => Promise.resolve();
  const plug = (graph: SoundGraph) => scratchPlug(graph, true);
  const hold = async (graph: SoundGraph) => {
    moveRecord(graph, { hold: true });
    moveRecord(graph, { rate: 0 });
  };
  const plain = await hear(nothing, nothing);
  const plugged = await hear(plug, hold);
  expect(plugged.before).toBeCloseTo(plain.before, 4);
  expect(plugged.after).toBeLessThan(0.001);
  const pulled = await hear(plug, async (graph) => {
    await hold(graph);
    await scratchPlug(graph, false);
  });
  expect(pulled.after).toBeCloseTo(plain.after, 4);
});

it('takes the last wish while its code is being loaded', async () => {
  const graph = makeSoundGraph({
    context: new OfflineAudioContext(2, 100, 48_000),
    random: Math.random,
    isTouch: true,
  });
  const wish = async (...wishes: readonly boolean[]) => {
    await Promise.all(wishes.map((isWanted) => scratchPlug(graph, isWanted)));
    return graph.scratch.record !== null;
  };
  expect(await wish(true, false)).toBe(false);
  expect(await wish(true, false, true)).toBe(true);
  expect(await wish(false)).toBe(false);
});
