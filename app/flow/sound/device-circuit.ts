import { second } from '~/base/durations';

import {
  byId,
  usualWeight,
  type LinkRecord,
  type NodeRecord,
  type SongState,
} from '../song/song-records';
import { isDevice, type DeviceId } from '../tables/device-names';
import { deviceChains } from './device-chains';
import { inRow, send } from './node-kit';
import type { Device, DeviceCircuit, Opening, SoundGraph } from './sound-graph';

const panOf = ({ x }: NodeRecord): number => (x * 2 - 1) * 0.8;

/** A crusher is loud. */
const levelOf = ({ vol, part }: NodeRecord): number => vol * (part === 'crush' ? 0.6 : 1);

/** Brings the devices and the wires between them in line with the song. A new one is closed until its first step. */
export function followCircuit(graph: SoundGraph, song: SongState): void {
  const { context, devices } = graph;
  if (devices.song === song) return;
  devices.song = song;
  const now = context.currentTime;
  for (const [id, device] of devices.byId) {
    if (byId(song, id)?.part === device.kind) continue;
    devices.byId.delete(id);
    removeDevice(device, now);
  }
  for (const node of song.nodes) {
    if (!isDevice(node.part)) continue;
    const device = devices.byId.get(node.id) ?? makeDevice(graph, node.part);
    devices.byId.set(node.id, device);
    device.panner.pan.setTargetAtTime(panOf(node), now, 0.02);
    device.output.gain.setTargetAtTime(levelOf(node), now, 0.05);
  }
  wireDevices(devices, now);
}

function makeDevice({ context, pumpBus, devices }: SoundGraph, kind: DeviceId): Device {
  const [input, gate] = [new GainNode(context), new GainNode(context, { gain: 0 })];
  const output = new GainNode(context, { gain: 0 });
  const panner = new StereoPannerNode(context);
  input.connect(gate);
  const even = { threshold: -18, ratio: 10, attack: 0.003, release: 0.18, knee: 30 };
  inRow(output, new DynamicsCompressorNode(context, even), panner, pumpBus);
  const chain = deviceChains[kind](devices.matter, gate, output);
  return { ...chain, kind, input, gate, output, panner, sends: new Map(), fedAt: -Infinity };
}

/** Seconds in which a device that is gone falls silent. */
const fading = 0.3;

function removeDevice({ input, gate, output, panner, sends, sources }: Device, now: number): void {
  output.gain.setTargetAtTime(0, now, 0.04);
  for (const source of sources) source.stop(now + fading);
  setTimeout(() => {
    for (const node of [input, gate, panner]) node.disconnect();
    for (const { level } of sends.values()) level.disconnect();
  }, fading * second);
}

function wireDevices(devices: DeviceCircuit, now: number): void {
  const wires = deviceWires(devices);
  for (const [id, device] of devices.byId) {
    const wanted = wires.get(id);
    for (const [to, { level, to: target }] of device.sends) {
      if (wanted?.has(to) && devices.byId.get(to) === target) continue;
      device.output.disconnect(level);
      level.disconnect();
      device.sends.delete(to);
    }
    for (const [to, weight] of wanted ?? []) {
      const target = devices.byId.get(to);
      if (!target) continue;
      let wire = device.sends.get(to);
      if (!wire) {
        wire = { level: new GainNode(device.output.context, { gain: 0 }), to: target };
        inRow(device.output, wire.level, target.input);
        device.sends.set(to, wire);
      }
      wire.level.gain.setTargetAtTime(0.8 * weight, now, 0.02);
    }
  }
}

/** How much each device gives to others. A wire that would close a ring is left out. */
function deviceWires({ byId: devices, song }: DeviceCircuit): Map<number, Map<number, number>> {
  const wires = new Map<number, Map<number, number>>();
  const reaches = (from: number, to: number) => {
    const reached = new Set([from]);
    // It grows while it is read.
    for (const id of reached) for (const next of wires.get(id)?.keys() ?? []) reached.add(next);
    return reached.has(to);
  };
  for (const { type, a, b, w: strength = usualWeight } of song?.links ?? []) {
    if (type !== 'feed' || !devices.has(a) || !devices.has(b) || reaches(b, a)) continue;
    wires.set(a, (wires.get(a) ?? new Map<number, number>()).set(b, strength));
  }
  return wires;
}

/** The links through which a node sounds into devices. */
export const feedsOf = (song: SongState, id: number): LinkRecord[] =>
  song.links.filter(
    ({ type, a, b }) => type === 'feed' && a === id && isDevice(byId(song, b)?.part),
  );

const isOpened = (song: SongState, id: number): boolean =>
  song.links.some(({ type, b }) => type === 'open' && b === id);

/** What `throughCircuit` does for a node, as a text: when it changes, a voice that goes on must be made anew. */
export const wiringKey = (song: SongState, id: number): string =>
  [
    ...feedsOf(song, id).map(
      ({ b, w: strength = usualWeight }) => `${byId(song, b)?.part}${b}:${strength}`,
    ),
    isOpened(song, id) ? 'open' : '',
  ].join();

interface Tap {
  readonly song: SongState;
  readonly barLength: number;
  /** Missing for a voice that goes on: later hits open its filter, too. */
  readonly time?: number;
}

/** Leads a voice through the filter that other nodes open, and into the devices that its node feeds. */
export function throughCircuit(
  graph: SoundGraph,
  source: AudioNode,
  { id }: Pick<NodeRecord, 'id'>,
  { song, barLength, time }: Tap,
): AudioNode {
  const opened = isOpened(song, id) ? openFilter(graph, source, id, barLength, time) : source;
  let most = 0;
  for (const { b, w: strength = usualWeight } of feedsOf(song, id)) {
    const device = graph.devices.byId.get(b);
    if (!device) continue;
    send(opened, strength, device.input);
    if (time !== undefined) device.fedAt = time;
    most = Math.max(most, strength);
  }
  // What goes into devices is missing beside them.
  return most > 0 ? inRow(opened, new GainNode(graph.context, { gain: 1 - 0.65 * most })) : opened;
}

/** What an opened filter lets through at least, and how much more it may, in Hz. */
const closed = 380;
const opening = 9000;

function openFilter(
  { context, openings }: SoundGraph,
  source: AudioNode,
  id: number,
  barLength: number,
  time: number | undefined,
): AudioNode {
  const filter = new BiquadFilterNode(context, { type: 'lowpass', frequency: closed, Q: 1.2 });
  if (time === undefined) {
    openingOf(openings, id).filter = filter;
  } else {
    const hit = openings.get(id)?.hit;
    if (hit && hit.time <= time) {
      const left = hit.strength * Math.exp((hit.time - time) / (barLength / 3));
      filter.frequency.setValueAtTime(closed + opening * left, time);
      filter.frequency.setTargetAtTime(closed, time, barLength / 3);
    }
  }
  return inRow(source, filter);
}

/** A node opens the filter of another one. */
export function openByHit(
  { openings }: SoundGraph,
  nodeId: number,
  time: number,
  strength: number,
  barLength: number,
): void {
  const known = openingOf(openings, nodeId);
  known.hit = { time, strength };
  known.filter?.frequency.setTargetAtTime(closed + opening * strength, time, 0.008);
  known.filter?.frequency.setTargetAtTime(closed, time + 0.05, barLength / 3);
}

function openingOf(openings: Map<number, Opening>, id: number): Opening {
  const known = openings.get(id) ?? {};
  openings.set(id, known);
  return known;
}
