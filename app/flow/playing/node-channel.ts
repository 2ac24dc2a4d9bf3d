import type { SongLine } from '../composing/line-nodes';
import { labStore } from '../song/device-choices';
import { activeEffect, type NodeRecord } from '../song/song-records';
import { throughCircuit } from '../sound/device-circuit';
import { intoEffect } from '../sound/effect-buses';
import { layerIn, route } from '../sound/effect-routes';
import { nameWay } from '../sound/played-sounds';
import type { EffectId } from '../tables/effect-names';
import { barLength } from './bar-grid';
import type { SoundingBand } from './band';

interface Way {
  /** How far from the middle a node at the edge of the board sounds. */
  readonly width: number;
  /** Missing for voices that sound without end. */
  readonly time?: number;
  readonly fx: EffectId;
  /** For the song's drums and bass, which without an effect go to a bus of their own. */
  readonly line?: SongLine;
}

/** Opens a node's way into the mix, through its place in the room and its effect, and returns the entrance. */
export function openChannel(
  band: SoundingBand,
  node: NodeRecord,
  { width, time, fx, line }: Way,
): StereoPannerNode {
  const { sound } = band;
  const song = band.song.get();
  const isDeep = labStore.get().depth;
  const pan = (node.x * 2 - 1) * width;
  const panner = new StereoPannerNode(sound.context, { pan });
  const layered = layerIn(sound, panner, node, isDeep);
  const end = throughCircuit(sound, layered, node, { song, barLength: barLength(band), time });
  if (line && fx === 'none') end.connect(lineBus(band, line));
  else route(sound, end, fx, node, song);
  nameWay(panner, {
    k: 'node',
    pan,
    layer: isDeep ? node.layer : 0,
    fx,
    fx2: activeEffect(song, node.fx2),
    depth: node.depth ?? null,
    send: song.M.send,
    lp: 0,
    b: line && busNames[line],
  });
  return panner;
}

const busNames = { drums: 'drum', bass: 'bass' } as const;
const busLevels = { drums: { level: 0.9, reverb: 0.08 }, bass: { level: 1, reverb: 0.25 } };

/** Where the drums or the bass meet before the mix, with a little of the room. */
export function lineBus({ sound, buses }: SoundingBand, line: SongLine): AudioNode {
  const room = intoEffect(sound, 'reverb');
  const known = buses.get(line);
  if (known) return known;
  const { level, reverb } = busLevels[line];
  const bus = new GainNode(sound.context, { gain: level });
  bus.connect(sound.master);
  if (room) bus.connect(new GainNode(sound.context, { gain: reverb })).connect(room);
  buses.set(line, bus);
  return bus;
}
