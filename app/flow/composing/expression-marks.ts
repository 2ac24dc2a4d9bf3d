import { clamp } from '~/base/numbers';

import { memberAt } from '../harmony/weighted-choice';
import type { SongDraws } from '../song/song-draws';
import type { NodeRecord, SongState } from '../song/song-records';
import { melodicInstruments, type InstrumentId } from '../tables/instrument-names';
import type { Articulation, Dynamic, Ornament } from '../tables/playing-marks';
import type { Weights } from '../tables/weights';

type Manner = 'sustained' | 'percussive' | 'melodic' | 'other';

const dynamics: readonly Dynamic[] = ['pp', 'p', 'mp', 'mf', 'f', 'ff'];

const vibratoChance: Readonly<Partial<Record<InstrumentId, number>>> = {
  flute: 0.5,
  strings: 0.5,
  ocarina: 0.35,
  sax: 0.35,
  clarinet: 0.35,
  pad: 0.2,
  flow: 0.2,
  saw: 0.2,
  bell: 0.2,
};

const ornaments: Readonly<Record<Manner, readonly (readonly [Ornament, chance: number])[]>> = {
  melodic: [
    ['tr', 0.08],
    ['grace', 0.1],
    ['trem', 0.03],
  ],
  sustained: [['trem', 0.12]],
  percussive: [['trem', 0.1]],
  other: [],
};

/** Gives a new song its marks: how loud, how short and with what ornament each node plays. */
export function markNodes(song: SongState, draws: SongDraws): SongState {
  const energy = song.char?.e ?? 0.5;
  const nodes = song.nodes.map((node) => markNode(node, energy, draws));
  const { random } = draws;
  return {
    ...song,
    nodes,
    tempoMark: drawTempoMark(energy, random()),
    breathMark: random() < 0.25,
  };
}

function markNode(node: NodeRecord, energy: number, draws: SongDraws): NodeRecord {
  const { random, pick, pickByWeight } = draws;
  const manner = mannerOf(node);
  const isMelodic = manner === 'melodic';
  const isSustained = manner === 'sustained';
  const chance = (probability: number | undefined) =>
    probability !== undefined && random() < probability;
  const dyn = chance(0.7) && drawDynamic(manner, energy, random());
  const art = chance(0.45) && pickByWeight(articulations(manner, energy));
  const hair = chance(isSustained ? 0.35 : 0.12) && pick(['cresc', 'dim'] as const);
  const ferm = chance(isMelodic ? 0.15 : isSustained ? 0.1 : undefined);
  const ped = chance(node.inst === 'piano' || node.inst === 'ep' ? 0.4 : undefined);
  const vib = chance(vibratoChance[node.inst] ?? (isMelodic ? 0.08 : undefined));
  const gliss = chance(isMelodic ? 0.08 : undefined);
  const orn = drawOrnament(manner, draws);
  return {
    ...node,
    ...(dyn && { dyn }),
    ...(art && { art }),
    ...(hair && { hair }),
    ...(ferm && { ferm }),
    ...(ped && { ped }),
    ...(vib && { vib }),
    ...(gliss && { gliss }),
    ...(orn && { orn }),
  };
}

function mannerOf({ inst }: NodeRecord): Manner {
  if (inst === 'pad' || inst === 'flow' || inst === 'bowl') return 'sustained';
  if (inst === 'drum' || inst === 'glitch' || inst === 'noise') return 'percussive';
  return melodicInstruments.has(inst) ? 'melodic' : 'other';
}

function drawDynamic(manner: Manner, energy: number, draw: number): Dynamic {
  const centre = {
    sustained: 0.8,
    melodic: 2.4 + 1.4 * energy,
    percussive: 1.8 + 1.6 * energy,
    other: 2 + energy,
  }[manner];
  return memberAt(dynamics, clamp(Math.round(centre + (draw - 0.5) * 2), 0, 5));
}

function articulations(manner: Manner, energy: number): Weights<Articulation> {
  if (manner === 'sustained') return { ten: 4, stac: 0.2, acc: 0.2 };
  if (manner === 'percussive') {
    return { stac: 2 + 2 * energy, acc: 1 + 2 * energy, marc: 0.6 + energy, ten: 0.3 };
  }
  return { ten: 2.2 - 1.6 * energy, stac: 0.6 + 1.8 * energy, acc: 0.4 + 1.2 * energy };
}

function drawOrnament(manner: Manner, { random }: SongDraws): Ornament | undefined {
  const list = ornaments[manner];
  if (list.length === 0) return undefined;
  let left = random();
  return list.find(([, chance]) => (left -= chance) < 0)?.[0];
}

function drawTempoMark(energy: number, draw: number): SongState['tempoMark'] {
  if (energy < 0.4) return draw < 0.35 ? 'rit' : '';
  if (energy > 0.6) return draw < 0.15 ? 'accel' : draw < 0.25 ? 'rit' : '';
  return draw < 0.2 ? 'rit' : '';
}
