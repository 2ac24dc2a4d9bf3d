import { expect, it } from 'vitest';

import { emptySong, type LinkRecord, type NodeRecord, type SongState } from '../song/song-records';
import type { DeviceId } from '../tables/device-names';
import { followCircuit, throughCircuit, wiringKey } from './device-circuit';
import { playBuffer } from './note-voice';
import type { SoundGraph } from './sound-graph';
import { hear, loudness, sineBuffer, strength } from './test-graph';

const device = (id: number, part: DeviceId): NodeRecord => ({
  id,
  part,
  x: 0.5,
  y: 0.5,
  inst: 'glitch',
  buf: 0,
  duty: 0.25,
  div: 8,
  len: 8,
  pat: 255,
  fx: 'none',
  vol: 0.7,
  rev: false,
  mute: false,
  free: { len: 8, pat: 255 },
  mot: null,
  useMot: false,
  arp: false,
  layer: 0,
});

const feed = (a: number, b: number, strength = 1): LinkRecord => ({
  a,
  b,
  type: 'feed',
  w: strength,
});

const songOf = (nodes: readonly NodeRecord[], links: readonly LinkRecord[]): SongState => ({
  ...emptySong,
  nodes,
  links,
});

/** Sets a device to a value and opens it, as its steps do. */
function open({ devices }: SoundGraph, id: number, value: number): void {
  const known = devices.byId.get(id);
  if (!known) throw new Error(`There is no device ${id}.`);
  known.tune(value, 0);
  known.gate.gain.setTargetAtTime(1, 0, 0.01);
}

/** What a device makes of notes of node 9, without what goes on beside it. */
async function through(part: DeviceId, value: number, buffer: AudioBuffer) {
  const song = songOf([device(1, part)], [feed(9, 1)]);
  const { left } = await hear(2, (graph) => {
    followCircuit(graph, song);
    open(graph, 1, value);
    const source = new GainNode(graph.context);
    throughCircuit(graph, source, { id: 9 }, { song, barLength: 2, time: 0.2 });
    playBuffer(graph, buffer, 0.2, 1, 1, source);
  });
  return left;
}

it('makes of a sound what each device is for', async () => {
  const note = sineBuffer(0.3, 300);
  const rings = async (part: DeviceId, hz: number, other: number) => {
    const heard = await through(part, hz, note);
    expect(strength(heard, hz, 0.25, 0.75), part).toBeGreaterThan(
      3 * strength(heard, other, 0.25, 0.75),
    );
    return loudness(heard, 0.8, 1) / loudness(heard, 0.3, 0.5);
  };
  // They ring on their own note; a tube is over soon.
  const left = [await rings('string', 440, 500), await rings('chime', 440, 500)];
  expect(Math.min(...left)).toBeGreaterThan(10 * (await rings('tube', 440, 700)));

  const echo = await through('echo', 0.5, note);
  expect(loudness(echo, 0.2, 0.65)).toBeLessThan(0.0001);
  expect(loudness(echo, 0.72, 0.98)).toBeGreaterThan(0.01);
  expect(loudness(echo, 1.22, 1.48)).toBeGreaterThan(0.005);

  expect(loudness(await through('room', 9000, note), 0.8, 1.4)).toBeGreaterThan(0.001);
  const bright = sineBuffer(0.3, 4000);
  const filtered = [await through('filter', 1000, bright), await through('filter', 9000, bright)];
  const [dark = 1, clear = 0] = filtered.map((heard) => loudness(heard, 0.25, 0.45));
  expect(clear).toBeGreaterThan(5 * dark);

  const ring = await through('ring', 1000, note);
  expect(strength(ring, 1300, 0.25, 0.45)).toBeGreaterThan(10 * strength(ring, 300, 0.25, 0.45));
  const [fine, coarse] = [await through('crush', 24, note), await through('crush', 3, note)];
  const edges = (heard: typeof fine) =>
    strength(heard, 900, 0.25, 0.45) / strength(heard, 300, 0.25, 0.45);
  expect(edges(coarse)).toBeGreaterThan(3 * edges(fine));
});

it('keeps as much of a voice beside its devices as they leave', async () => {
  const song = songOf([device(1, 'filter'), device(2, 'echo')], [feed(9, 1, 0.3), feed(9, 2, 0.9)]);
  const heard = async (isWired: boolean) => {
    const { left } = await hear(0.5, (graph) => {
      if (isWired) followCircuit(graph, song);
      const source = new GainNode(graph.context);
      throughCircuit(graph, source, { id: 9 }, { song, barLength: 2, time: 0 }).connect(
        graph.pumpBus,
      );
      playBuffer(graph, sineBuffer(0.5, 440, 0.05), 0, 1, 1, source);
    });
    return loudness(left, 0.2, 0.4);
  };
  // The devices are closed, so that only what is beside them is heard.
  expect((await heard(true)) / (await heard(false))).toBeCloseTo(0.415, 1);
});

it('wires devices in a row, but never in a ring, and follows the song', async () => {
  const nodes = [device(1, 'filter'), device(2, 'filter'), device(3, 'echo')];
  const ring = [feed(1, 2), feed(2, 3), feed(3, 1), feed(2, 1), feed(1, 1), feed(1, 7)];
  const wires = ({ devices }: SoundGraph) =>
    [...devices.byId].map(([id, { sends }]) => `${id}>${[...sends.keys()].join()}`);
  const { left } = await hear(
    1.5,
    (graph) => {
      followCircuit(graph, songOf(nodes, ring));
      expect(wires(graph)).toEqual(['1>2', '2>3', '3>']);
      for (const id of [1, 2]) open(graph, id, 9000);
      open(graph, 3, 0.01);
      const first = graph.devices.byId.get(1);
      if (first) playBuffer(graph, sineBuffer(1.5, 440), 0, 1, 1, first.input);
    },
    {
      0.5(graph) {
        const before = graph.devices.byId.get(2);
        followCircuit(graph, songOf([device(1, 'filter'), device(2, 'room')], ring));
        expect(wires(graph)).toEqual(['1>2', '2>']);
        expect(graph.devices.byId.get(2)).not.toBe(before);
      },
      1: (graph) => followCircuit(graph, emptySong),
    },
  );
  expect(loudness(left, 0.2, 0.5)).toBeGreaterThan(0.01);
  expect(loudness(left, 1.35, 1.5)).toBeLessThan(0.001);
});

it('tells when a voice without end must be led another way', () => {
  const links = [feed(9, 1), { a: 1, b: 9, type: 'open' } as const];
  const signs = [
    songOf([], []),
    songOf([], links),
    songOf([device(1, 'room')], links),
    songOf([device(1, 'filter')], links),
    songOf([device(1, 'filter')], [feed(9, 1, 0.5)]),
  ].map((song) => wiringKey(song, 9));
  expect(new Set(signs).size).toBe(signs.length);
});
