import { expect, it } from 'vitest';

import { emptySong } from '../song/song-records';
import type { EffectId } from '../tables/effect-names';
import { tuneResonator } from './chord-resonator';
import { restEffects, setEchoTime } from './effect-buses';
import { openByHit, throughCircuit } from './device-circuit';
import { layerIn, route } from './effect-routes';
import { playBuffer } from './note-voice';
import { setFlowVolume, setMixVolume, setStereo, type SoundGraph } from './sound-graph';
import { applyTexture } from './tape-stage';
import { hear, loudness, sineBuffer, strength } from './test-graph';

it('never leaves the range of the loudspeakers, and folds to one channel', async () => {
  for (const mono of [false, true]) {
    const { left, right } = await hear(0.5, (graph) => {
      setStereo(graph, mono);
      const aside = new StereoPannerNode(graph.context, { pan: -1 });
      aside.connect(graph.pumpBus);
      playBuffer(graph, sineBuffer(0.5, 220, 8), 0, 1, 1, aside);
    });
    expect(left.every((value) => Math.abs(value) < 1)).toBe(true);
    expect(loudness(left, 0.2, 0.4)).toBeGreaterThan(0.2);
    const other = loudness(right, 0.2, 0.4);
    expect(other).toBeCloseTo(mono ? loudness(left, 0.2, 0.4) : 0, 4);
  }
});

it('glides to new volumes and hisses only while the song plays', async () => {
  const heard = async (isPlaying: boolean) =>
    hear(3, (graph) => applyTexture(graph, { ...emptySong.M, hiss: 1 }, isPlaying), {
      1: (graph) => setMixVolume(graph, 0.5),
      2: (graph) => setFlowVolume(graph, 0),
    });
  expect(loudness((await heard(false)).left, 0, 3)).toBeLessThan(0.0001);
  const { left } = await heard(true);
  const full = loudness(left, 0.7, 1);
  expect(full).toBeGreaterThan(0.01);
  expect(loudness(left, 1.3, 2) / full).toBeGreaterThan(0.35);
  expect(loudness(left, 1.3, 2) / full).toBeLessThan(0.65);
  expect(loudness(left, 2.5, 3)).toBeLessThan(0.0001);
});

/** One short note through an effect, with echoes of 0.3 s and strings tuned to A. */
const through = (effect: EffectId, hz: number) =>
  hear(1.5, (graph) => {
    setEchoTime(graph, 0.3);
    tuneResonator(graph, 0, (midi) => midi % 12 === 9);
    const source = new GainNode(graph.context);
    route(graph, source, effect, {}, emptySong);
    playBuffer(graph, sineBuffer(0.1, hz), 0, 1, 1, source);
  });

it('leads notes through the effect of their node', async () => {
  const [low, high] = [200, 5000];
  const during = async (effect: EffectId, hz: number) =>
    strength((await through(effect, hz)).left, hz, 0.02, 0.1);
  expect(await during('lpf', low)).toBeGreaterThan(10 * (await during('lpf', high)));
  expect(await during('hpf', high)).toBeGreaterThan(10 * (await during('hpf', low)));
  expect(await during('bpf', 1400)).toBeGreaterThan(10 * (await during('bpf', low)));
  // Its pitch moves up and down by 523 Hz.
  const ring = (await through('ring', 1000)).left;
  expect(strength(ring, 1523, 0.02, 0.1)).toBeGreaterThan(5 * strength(ring, 1000, 0.02, 0.1));

  const dry = await through('freeze', low);
  expect(loudness(dry.left, 0.2, 1.5)).toBeLessThan(0.0001);
  expect(loudness((await through('reverb', low)).left, 0.5, 1)).toBeGreaterThan(0.001);
  const echo = (await through('delay', low)).left;
  expect(loudness(echo, 0.33, 0.4)).toBeGreaterThan(20 * loudness(echo, 0.2, 0.28));
  const pingpong = await through('pingpong', low);
  expect(loudness(pingpong.left, 0.33, 0.4)).toBeGreaterThan(
    3 * loudness(pingpong.right, 0.33, 0.4),
  );
  expect(loudness(pingpong.right, 0.63, 0.7)).toBeGreaterThan(
    3 * loudness(pingpong.left, 0.63, 0.7),
  );
  const strings = (await through('reso', 300)).left;
  expect(strength(strings, 220, 0.2, 0.9)).toBeGreaterThan(5 * strength(strings, 247, 0.2, 0.9));
});

it('lets go of an effect that nobody needs any more, and takes it up again', async () => {
  const echo = (graph: SoundGraph, time: number) => {
    const source = new GainNode(graph.context);
    route(graph, source, 'delay', {}, emptySong);
    playBuffer(graph, sineBuffer(0.1, 200), time, 1, 1, source);
  };
  const isHeard: boolean[] = [];
  const rest = (needed: readonly EffectId[]) => (graph: SoundGraph) => {
    restEffects(graph, new Set(needed));
    isHeard.push(graph.effects.get('delay')?.usedAt !== null);
  };
  const { left } = await hear(
    36,
    (graph) => {
      setEchoTime(graph, 0.3);
      rest([])(graph);
      echo(graph, 0);
    },
    { 20: rest([]), 31: rest(['delay']), 32: rest([]), 34: (graph) => echo(graph, 34) },
  );
  expect(isHeard).toEqual([false, true, true, false]);
  expect(loudness(left, 34.33, 34.4)).toBeCloseTo(loudness(left, 0.33, 0.4), 4);
});

it('sets nodes back in the room if the song has depth', async () => {
  const heard = async (isDeep: boolean) =>
    hear(1, (graph) => {
      const panner = new StereoPannerNode(graph.context, { pan: 1 });
      layerIn(graph, panner, { layer: 2 }, isDeep).connect(graph.pumpBus);
      playBuffer(graph, sineBuffer(0.1, 440), 0, 1, 1, panner);
    });
  const [front, back] = [await heard(false), await heard(true)];
  expect(loudness(front.left, 0, 1)).toBeLessThan(0.0001);
  expect(loudness(back.left, 0, 0.1)).toBeGreaterThan(0.005);
  expect(loudness(back.right, 0.3, 1)).toBeGreaterThan(50 * loudness(front.right, 0.3, 1));
});

it('opens the filter of a node when another one hits it, and lets it close again', async () => {
  const song = { ...emptySong, links: [{ a: 1, b: 2, type: 'open' as const }] };
  const barLength = 0.6;
  const { left } = await hear(2.5, (graph) => {
    const source = new GainNode(graph.context);
    throughCircuit(graph, source, { id: 2 }, { song, barLength }).connect(graph.pumpBus);
    playBuffer(graph, sineBuffer(2.5, 4000), 0, 1, 1, source);
    openByHit(graph, 2, 1, 1, barLength);
  });
  const closed = loudness(left, 0.5, 1);
  expect(loudness(left, 1.05, 1.15)).toBeGreaterThan(10 * closed);
  expect(loudness(left, 2.2, 2.4)).toBeLessThan(2 * closed);

  // A note of its own is as open as the last hit left it.
  const notes = await hear(2.5, (graph) => {
    openByHit(graph, 2, 1, 1, barLength);
    for (const time of [0.5, 1, 2.2]) {
      const source = new GainNode(graph.context);
      throughCircuit(graph, source, { id: 2 }, { song, barLength, time }).connect(graph.pumpBus);
      playBuffer(graph, sineBuffer(0.1, 4000), time, 1, 1, source);
    }
  });
  const [before, at, after] = [0.5, 1, 2.2].map((time) => loudness(notes.left, time, time + 0.12));
  expect(at).toBeGreaterThan(10 * (before ?? 1));
  expect(at).toBeGreaterThan(5 * (after ?? 1));
});
