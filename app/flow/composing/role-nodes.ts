import { weightedChoice } from '../harmony/weighted-choice';
import type { LabFlags } from '../song/device-choices';
import type { SongDraws } from '../song/song-draws';
import {
  addNode,
  removeNode,
  usualVolume,
  type NodeRecord,
  type SongCharacter,
  type SongState,
} from '../song/song-records';
import {
  melodicInstruments,
  type BassInstrument,
  type InstrumentId,
  type PickedInstrument,
} from '../tables/instrument-names';
import type { DuetMode } from '../tables/music-moods';
import { accompaniments, type PlanRole } from './accompaniment';
import { newRoleNode } from './new-node';
import { namesIn } from './table-names';

/** Where the players of a band stand on the board. */
export const playerSpots: Readonly<Record<PlanRole, { readonly x: number; readonly y: number }>> = {
  lead: { x: 0.5, y: 0.18 },
  lead2: { x: 0.72, y: 0.26 },
  chord: { x: 0.34, y: 0.5 },
  pad: { x: 0.68, y: 0.52 },
  bass: { x: 0.28, y: 0.8 },
  sect: { x: 0.84, y: 0.34 },
};

/** Adds the players of a new song with a band. */
export function addPlayers(song: SongState, draws: SongDraws, lab: LabFlags): SongState {
  const { char } = song;
  if (!char?.song) return song;
  let next = addPlayer(song, draws, 'lead', { inst: melodic(char.lead), vol: 0.72 });
  if (lab.duet) next = setDuet(next, true, draws, lab);
  for (const [role, inst, vol = usualVolume] of accompaniments[char.song.acc] ?? []) {
    next = addPlayer(next, draws, role, { inst, vol });
    if (role === 'bass') next = { ...next, bassInst: bassVoices[inst] ?? 'piano' };
  }
  return next;
}

/** What the song's bass sounds like when a band's bass has the instrument. */
const bassVoices: Readonly<Partial<Record<InstrumentId, BassInstrument>>> = {
  slap: 'slap',
  finger: 'finger',
  bstring: 'string',
  saw: 'sawb',
  tri: 'tri',
};

/** Adds a melody to a song without a band. */
export function addMelody(song: SongState, draws: SongDraws): SongState {
  const pal = song.char?.pal ?? {};
  const voices = namesIn(pal).filter(isMelodic);
  const inst =
    voices.length > 0 ? weightedChoice(voices, (voice) => pal[voice] ?? 0, draws.random) : 'piano';
  const isHigh = inst === 'bell' || inst === 'box';
  return addPlayer(song, draws, 'lead', { inst, vol: 0.42, ...(isHigh && { oct: -1 }) });
}

/** Adds a second voice beside the melody, or takes it away. */
export function setDuet(song: SongState, on: boolean, draws: SongDraws, lab: LabFlags): SongState {
  const { char, nodes } = song;
  const seconds = nodes.filter(({ sing }) => sing === 'lead2');
  if (!on) return seconds.reduce((left, { id }) => removeNode(left, id), song);
  let next = song;
  if (char?.song && seconds.length === 0 && nodes.some(({ sing }) => sing === 'lead')) {
    next = addPlayer(song, draws, 'lead2', { inst: pickSecondLead(char, draws), vol: 0.62 });
  }
  const duet = duetModeOf(char, lab);
  return {
    ...next,
    nodes: next.nodes.map((node) => (node.sing === 'lead2' ? { ...node, duet } : node)),
  };
}

const duetModeOf = (char: SongCharacter | null, { duetMode }: LabFlags): DuetMode =>
  duetMode === 'trade' || duetMode === 'counter' ? duetMode : (char?.duet ?? 'trade');

function pickSecondLead(char: SongCharacter, { random, pick }: SongDraws): InstrumentId {
  const { lead, leads = {}, pal } = char;
  const isOther = (inst: PickedInstrument) => inst !== lead;
  const others = namesIn(leads).filter(isOther).filter(isMelodic);
  if (others.length > 0) return weightedChoice(others, (inst) => leads[inst] ?? 0, random);
  const voices = namesIn(pal).filter(isOther).filter(isMelodic);
  if (voices.length > 0) return pick(voices);
  return lead === 'violin' ? 'clarinet' : 'violin';
}

type MelodicInstrument = Exclude<PickedInstrument, 'chip'>;

const isMelodic = (inst: PickedInstrument): inst is MelodicInstrument =>
  melodicInstruments.has(inst);

const melodic = (inst: PickedInstrument = 'piano'): MelodicInstrument =>
  isMelodic(inst) ? inst : 'piano';

/** Instruments whose melodies are clear enough without a room around them. */
const dryVoices: ReadonlySet<string> = new Set(['piano', 'box', 'bell', 'harp']);

function addPlayer(
  song: SongState,
  draws: SongDraws,
  sing: PlanRole,
  part: Pick<NodeRecord, 'inst' | 'vol' | 'oct'>,
): SongState {
  const { x, y } = playerSpots[sing];
  const { random } = draws;
  const place = { x: x + (random() - 0.5) * 0.06, y: y + (random() - 0.5) * 0.04 };
  const isVoice = sing === 'lead' || sing === 'lead2';
  const fx = isVoice && !dryVoices.has(part.inst) ? 'reverb' : 'none';
  const layer = sing === 'pad' ? 1 : 0;
  return addNode(song, newRoleNode(song, draws, place, { sing, fx, layer, ...part }));
}
