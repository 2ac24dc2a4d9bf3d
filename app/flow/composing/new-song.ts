import { clamp } from '~/base/numbers';

import type { Dials, LabFlags, StylePick } from '../song/device-choices';
import { bankSize } from '../song/grain-shapes';
import type { SongDraws } from '../song/song-draws';
import {
  addNode,
  type LinkRecord,
  type NodeRecord,
  type SongCharacter,
  type SongState,
} from '../song/song-records';
import { extraEffects, labLinkTypes } from '../tables/effect-names';
import { drumsFor } from './drum-patterns';
import { markNodes } from './expression-marks';
import { followLines, pickBassMode, setLine } from './line-nodes';
import { addModulators } from './modulator-patches';
import { bassFrom, makeMotifs } from './motifs';
import { grainOfKind, isPicked, newNode } from './new-node';
import { addMelody, addPlayers } from './role-nodes';
import { drawCharacter, type KeptTempos } from './song-character';
import { addLoop, applyQuirk } from './song-quirks';
import { spreadSteps } from './step-masks';

interface NewSongChoices {
  readonly lab: LabFlags;
  readonly dials: Dials;
  readonly pick: StylePick;
  /** For the lab's `adapt`. */
  readonly kept?: KeptTempos;
  /** How lively it should be, 0 to 1, for the lab's `context`. */
  readonly energy?: number;
}

/**
 * Makes a new song. The same song number gives the same song; from the one before it, only settings stay, and
 * what the dials hold fast. `draws` must be fresh ones of the song number, and playing goes on with them.
 */
export function makeSong(
  before: SongState,
  seed: string,
  draws: SongDraws,
  choices: NewSongChoices,
): SongState {
  const { lab, dials, pick, kept } = choices;
  const char = drawCharacter(pick, draws, lab.adapt ? kept : undefined);
  let song = startSong(before, seed, char, draws, choices);
  song = placeNodes(song, char, draws);
  song = { ...song, links: drawLinks(song, char, draws) };
  song = { ...song, nodes: song.nodes.map((node) => withEffects(node, draws)) };
  if (lab.links) song = { ...song, links: song.links.map((link) => withLabType(link, draws)) };
  if (lab.dust) song = addDust(song, char, draws);
  song = { ...song, nodes: song.nodes.map((node) => ({ ...node, layer: drawLayer(node, draws) })) };
  if (lab.quirk && char.quirks.length > 0 && draws.random() < char.quirkP) {
    const quirk = draws.pick(char.quirks);
    song = withNote(applyQuirk(song, quirk, draws), { quirk });
  }
  if (lab.trip) song = { ...song, nodes: song.nodes.map((node) => withTriplets(node, draws)) };
  const meter = char.songMeter ?? (char.meters ? draws.pickByWeight(char.meters) : '4/4');
  song = addPlayers({ ...song, meter }, draws, lab);
  song = setLine(song, 'drums', char.drums, draws);
  song = setLine(song, 'bass', char.bass, draws);
  if (!char.bass && char.melodyP > 0 && draws.random() < char.melodyP) {
    song = addMelody(song, draws);
  }
  song = addModulators(song, draws, lab);
  if (lab.expr) song = markNodes(song, draws);
  return applyDials(followLines(keepFixed(song, before, dials)), dials);
}

function startSong(
  before: SongState,
  seed: string,
  char: SongCharacter,
  draws: SongDraws,
  { lab, energy = 0.5 }: NewSongChoices,
): SongState {
  const motifs = makeMotifs(draws, char);
  const [first] = motifs;
  const bassPat = first ? bassFrom(first, draws) : null;
  const bassMode = pickBassMode(char, draws);
  const { bpm, scale, root, sway, swing, swingGrid, bassInst, drumStyle, tex } = char;
  const song: SongState = {
    ...before,
    ...untouched,
    seed,
    char,
    motifs,
    scale,
    root,
    sway,
    swing,
    swingGrid,
    bassInst,
    bassPat,
    bassMode,
    drumStyle,
    bpm: lab.context ? clamp(Math.round(bpm * (0.88 + energy * 0.24)), 40, 200) : bpm,
    chord: true,
    M: { ...before.M, ...tex },
  };
  return { ...song, drumPat: drumsFor(song, drumStyle, draws) };
}

/** What a new song begins without, whatever there was before. */
const untouched = {
  nodes: [],
  links: [],
  nid: 1,
  prog: [],
  cols: [],
  prog2: [],
  cols2: [],
  progName: '',
  hand: false,
  drumKit: '',
  drumPat: null,
  drumFeel: 'full',
  tempoMark: '',
  breathMark: false,
} as const satisfies Partial<SongState>;

function placeNodes(start: SongState, char: SongCharacter, draws: SongDraws): SongState {
  let song = start;
  for (let left = char.count; left > 0; left -= 1) {
    const { x, y } = drawPlace(song.nodes, char, draws);
    song = addNode(song, newNode(song, draws, x, y));
  }
  if (char.arpP === 0) return song;
  const nodes = song.nodes.map((node) =>
    node.inst === 'square' || node.inst === 'tri'
      ? { ...node, arp: draws.random() < char.arpP }
      : node,
  );
  return { ...song, nodes };
}

/** Somewhere that isn't taken. On a full board the last try counts. */
function drawPlace(
  nodes: readonly NodeRecord[],
  { yTop, ySpan }: SongCharacter,
  { random }: SongDraws,
) {
  const draw = () => ({ x: 0.06 + random() * 0.88, y: Math.min(0.92, yTop + random() * ySpan) });
  let place = draw();
  const isTaken = () =>
    nodes.some(({ x, y }) => Math.hypot(x - place.x, 0.6 * (y - place.y)) < 0.09);
  for (let tries = 1; tries < 30 && isTaken(); tries += 1) place = draw();
  return place;
}

function drawLinks({ nodes }: SongState, char: SongCharacter, draws: SongDraws): LinkRecord[] {
  const links: LinkRecord[] = [];
  if (nodes.length === 0) return links;
  for (let tries = Math.round(char.count * char.links); tries > 0; tries -= 1) {
    const a = draws.pick(nodes).id;
    const b = draws.pick(nodes).id;
    if (a === b || links.some((link) => link.a === a && link.b === b)) continue;
    links.push({ a, b, type: draws.pickByWeight(char.linkW) });
  }
  return links;
}

function withEffects(node: NodeRecord, { random, pick }: SongDraws): NodeRecord {
  const depth = Math.round((0.3 + random() * 0.6) * 100) / 100;
  const isStruck = node.inst === 'drum' || node.inst === 'noise';
  const fx = !isStruck && random() < 0.2 ? pick(extraEffects) : node.fx;
  if (random() >= 0.3) return { ...node, depth, fx };
  const others = (['reverb', 'delay', ...extraEffects] as const).filter((other) => other !== fx);
  return { ...node, depth, fx, fx2: pick(others) };
}

function withLabType(link: LinkRecord, { random, pick }: SongDraws): LinkRecord {
  const type = random() < 0.45 ? pick(labLinkTypes) : link.type;
  return random() < 0.5 ? { ...link, type } : { ...link, type, p: pick([0.3, 0.5, 0.7]) };
}

/** A quiet grain somewhere at the top. */
function addDust(song: SongState, char: SongCharacter, draws: SongDraws): SongState {
  const { random, pick } = draws;
  if (char.dust === 0 || random() >= char.dust || !isPicked(song, 'glitch')) return song;
  const place = { x: 0.1 + random() * 0.8, y: 0.06 + random() * 0.14 };
  const buf = grainOfKind(Math.floor(random() * bankSize), [0, 9, 10], song.seed);
  const pat = spreadSteps(16, 2 + Math.floor(random() * 2), Math.floor(random() * 16));
  const fx = pick(['delay', 'reverb'] as const);
  const vol = 0.22 + random() * 0.08;
  const change = { inst: 'glitch', buf, div: 16, fx, vol, rev: random() < 0.3 } as const;
  return withNote(addLoop(song, draws, place, { len: 16, pat }, change), { dusted: true });
}

/** Notes in the song's character what was added to it. */
const withNote = (
  song: SongState,
  note: Pick<SongCharacter, 'dusted'> | Pick<SongCharacter, 'quirk'>,
): SongState => ({ ...song, char: song.char && { ...song.char, ...note } });

function drawLayer({ inst }: NodeRecord, { random }: SongDraws): NodeRecord['layer'] {
  if (inst === 'flow' || inst === 'pad' || inst === 'bowl') return random() < 0.6 ? 2 : 1;
  if (random() < 0.22) return 1;
  return random() < 0.06 ? 2 : 0;
}

function withTriplets(node: NodeRecord, { random }: SongDraws): NodeRecord {
  const isEven = node.div === 4 || node.div === 8 || node.div === 16;
  return random() < 0.2 && isEven ? { ...node, div: node.div * 1.5 } : node;
}

/** Takes over from the song before what the dials hold fast. */
function keepFixed(song: SongState, before: SongState, dials: Dials): SongState {
  const { root, scale, bpm, meter } = before;
  const { prog, cols, prog2, cols2, hand, progName } = before;
  const { nodes, links, nid, motifs } = before;
  const { bassInst, bassMode, bassPat, drumStyle, drumPat } = before;
  return {
    ...song,
    ...(dials.key === 'fix' && { root }),
    ...(dials.scale === 'fix' && { scale }),
    ...(dials.prog === 'fix' && prog.length > 0 && { prog, cols, prog2, cols2, hand, progName }),
    ...(dials.bpm === 'fix' && { bpm }),
    ...(dials.meter === 'fix' && { meter }),
    ...(dials.nodes === 'fix' && nodes.length > 0 && { nodes, links, nid, motifs }),
    ...(dials.parts === 'fix' && {
      bassInst,
      bassMode,
      bassPat,
      drumStyle,
      // Before the first drums there is nothing to hold on to.
      drumPat: drumPat ?? song.drumPat,
    }),
  };
}

/** What changes by itself while the music plays. */
export const applyDials = (song: SongState, dials: Dials): SongState => ({
  ...song,
  autoProg: dials.prog === 'flow',
  autoKey: dials.key === 'flow',
  autoNodes: dials.nodes === 'flow',
  autoParts: dials.parts === 'flow',
});
