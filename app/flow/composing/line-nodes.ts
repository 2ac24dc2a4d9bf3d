import type { SongDraws } from '../song/song-draws';
import {
  addNode,
  removeNode,
  usualVolume,
  type DrumPattern,
  type NodeRecord,
  type SongCharacter,
  type SongState,
} from '../song/song-records';
import type { BassInstrument, InstrumentId } from '../tables/instrument-names';
import type { BassMode } from '../tables/music-moods';
import { hasComposedBass } from './accompaniment';
import { makeDrums } from './drum-patterns';
import { newRoleNode } from './new-node';
import { barSteps, everyStep } from './step-masks';

export type SongLine = 'drums' | 'bass';

/** Where the lines stand on the board. */
export const lineSpots = {
  drums: { x: 0.86, y: 0.84 },
  bass: { x: 0.2, y: 0.84 },
} as const;

/** What a bass line's node shows of the song's bass. */
const shownBassInstruments: Readonly<Partial<Record<BassInstrument, InstrumentId>>> = {
  slap: 'bstring',
  finger: 'bstring',
  tri: 'tri',
  thud: 'drum',
  drone: 'pad',
  string: 'bstring',
  mallet: 'mallet',
  sub: 'tri',
  sawb: 'saw',
};

const shownBassInstrument = ({ bassInst }: SongState): InstrumentId =>
  shownBassInstruments[bassInst] ?? 'piano';

/** Adds or removes the song's drums or its bass line. A composed bass stays. */
export function setLine(song: SongState, line: SongLine, on: boolean, draws: SongDraws): SongState {
  let next = song;
  const nodes = song.nodes.filter(({ sing }) => sing === line);
  if (on && nodes.length === 0) {
    const inst = line === 'drums' ? 'drum' : shownBassInstrument(song);
    const part = { sing: line, inst, vol: usualVolume };
    next = addNode(next, newRoleNode(song, draws, lineSpots[line], part));
  }
  if (!on && !(line === 'bass' && hasComposedBass(song))) {
    for (const { id } of nodes) next = removeNode(next, id);
  }
  if (on && line === 'drums' && !next.drumPat) {
    next = { ...next, drumPat: makeDrums(next, next.drumStyle, draws) };
  }
  return followLines(next);
}

/**
 * Brings the lines' flags, the bass node's instrument and the steps that both show in line with the song. It is
 * the same song when nothing changed: playing asks often.
 */
export function followLines(song: SongState): SongState {
  const nodes = song.nodes.map((node) => followedLine(song, node));
  const drums = nodes.some(({ sing }) => sing === 'drums');
  const bass = nodes.some(({ sing }) => sing === 'bass');
  const isSame = nodes.every((node, place) => node === song.nodes[place]);
  if (isSame && drums === song.drums && bass === song.bass) return song;
  return { ...song, drums, bass, nodes: isSame ? song.nodes : nodes };
}

function followedLine(song: SongState, node: NodeRecord): NodeRecord {
  const isBass = node.sing === 'bass' && !hasComposedBass(song);
  if (node.sing !== 'drums' && !isBass) return node;
  const inst = isBass ? shownBassInstrument(song) : node.inst;
  const len = barSteps(song);
  const all = everyStep(len);
  const steps = isBass || !song.drumPat ? all : drumSteps(song.drumPat) & all || 1;
  // Steps that the user changed stay as they are.
  const isOwn = typeof node.singAuto === 'number' && node.singAuto !== node.pat;
  const { len: oldLen, pat, singAuto } = node;
  const isShown = isOwn || (oldLen === len && pat === steps && singAuto === steps);
  if (isShown) return inst === node.inst ? node : { ...node, inst };
  return { ...node, inst, len, pat: steps, singAuto: steps };
}

const drumSteps = ({ kick, snare, clap, ghost, hat, ...more }: DrumPattern): number => {
  const { ride = 0, chick = 0, shake = 0, brush = 0, rim } = more;
  const lanes = [kick, snare, clap, ghost, hat, ride, chick, shake, brush, ...(rim ?? [])];
  return lanes.reduce((steps, lane) => steps | lane, 0);
};

export const pickBassMode = (char: SongCharacter | null, { pickByWeight }: SongDraws): BassMode =>
  pickByWeight(char?.bassModes ?? { pattern: 2, changes: 3, pedal: 1.2, rest: 0.8 });
