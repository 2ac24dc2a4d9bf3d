import { clamp } from '~/base/numbers';

import { activeEffect, type NodeRecord, type SongState } from '../song/song-records';
import type { EffectId } from '../tables/effect-names';
import { intoEffect } from './effect-buses';
import { inRow, noiseBuffer, send, soon } from './node-kit';
import { effectAmount } from './note-shapes';
import type { SoundGraph } from './sound-graph';

/** How the middle and the back of the room sound. */
const layers = {
  1: { cutoff: 6500, dry: 0.74, sends: [0.34, 0.05], width: 0.8 },
  2: { cutoff: 2300, dry: 0.5, sends: [0.06, 0.6], width: 0.55 },
} as const;

/** A small room and a hall. */
const rooms = [
  { seconds: 1.1, smoothing: 0.15, delay: 0.028 },
  { seconds: 3.4, smoothing: 0.7, delay: 0.004 },
];

/**
 * Puts a node as far away as its layer says, if the song has depth, and gives what to go on from. The
 * panner's place must have been set by its value.
 */
export function layerIn(
  graph: SoundGraph,
  panner: StereoPannerNode,
  { layer }: Pick<NodeRecord, 'layer'>,
  isDeep: boolean,
): AudioNode {
  if (!isDeep || layer === 0) return panner;
  const { cutoff, dry, sends, width } = layers[layer];
  const { context } = graph;
  panner.pan.value *= width;
  const far = new BiquadFilterNode(context, { type: 'lowpass', frequency: cutoff, Q: 0.5 });
  panner.connect(far);
  graph.depthRooms ??= makeDepthRooms(graph);
  for (const [place, room] of graph.depthRooms.entries()) send(far, sends[place] ?? 0, room);
  return inRow(far, new GainNode(context, { gain: dry }));
}

const makeDepthRooms = ({ context, random, pumpBus }: SoundGraph): AudioNode[] =>
  rooms.map(({ seconds, smoothing, delay }) => {
    const before = new DelayNode(context, { maxDelayTime: 0.2, delayTime: delay });
    const room = new ConvolverNode(context);
    inRow(before, room, pumpBus);
    soon(context, () => {
      let soft = 0;
      room.buffer = noiseBuffer(context, random, { seconds, channels: 2 }, (noise, passed) => {
        soft += (1 - smoothing) * (noise - soft);
        return 1.5 * soft * (1 - passed) ** 2.6;
      });
    });
    return before;
  });

/** These add to a sound; the others replace it. */
const spaces = new Set<EffectId>([
  'reverb',
  'delay',
  'shimmer',
  'chorus',
  'pingpong',
  'revverb',
  'reso',
]);

/** Leads a voice to the master bus, and as much of it to its effects as node and mix say. */
export function route(
  graph: SoundGraph,
  source: AudioNode,
  effect: EffectId,
  node: Pick<NodeRecord, 'depth' | 'fx2'>,
  song: SongState,
): void {
  const { context, pumpBus } = graph;
  const amount = effectAmount(node);
  const sent = song.M.send * amount;
  const bus = intoEffect(graph, effect);
  const dry = spaces.has(effect) ? clamp(1 - 0.25 * amount, 0.4, 1) : clamp(1 - sent, 0, 1);
  if (bus) {
    inRow(source, new GainNode(context, { gain: dry }), pumpBus);
    send(source, effect === 'shimmer' ? 1.3 * sent : sent, bus);
  } else source.connect(pumpBus);

  const second = activeEffect(song, node.fx2);
  const secondBus = second === effect ? undefined : intoEffect(graph, second);
  if (secondBus) send(source, 0.7 * sent, secondBus);
}
