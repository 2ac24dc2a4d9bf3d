import { clamp } from '~/base/numbers';

import { weightedChoice } from '../harmony/weighted-choice';
import { bankSize, grainKinds } from '../song/grain-shapes';
import type { SongDraws } from '../song/song-draws';
import type { NodeRecord, SongRole, SongState, StepPattern } from '../song/song-records';
import type { PartId } from '../tables/device-names';
import type { EffectId } from '../tables/effect-names';
import {
  chipInstruments,
  mostOfInstrument,
  type InstrumentId,
  type PickedInstrument,
} from '../tables/instrument-names';
import type { Weights } from '../tables/weights';
import { motifVariant } from './motifs';
import { drawPattern, habitOf } from './node-habits';
import { barSteps, everyStep } from './step-masks';
import { namesIn } from './table-names';

/** A node that suits the song, with the song's next id. It isn't in the song yet. */
export function newNode(song: SongState, draws: SongDraws, x: number, y: number): NodeRecord {
  const node = plainNode(song, draws, x, y);
  const { len, pat, vol } = node;
  const mot = song.motifs.length > 0 ? motifVariant(song.motifs, draws) : null;
  const useMot = draws.random() < 0.55;
  return {
    ...node,
    // Beside a whole band, single nodes stay in the background.
    vol: song.char?.song ? Math.round(vol * 45) / 100 : vol,
    free: { len, pat },
    mot,
    useMot,
    ...(song.motif && useMot ? mot : undefined),
  };
}

/** What makes a node a device or a modulator. */
export const partShape = (part: PartId) =>
  ({
    part,
    inst: 'glitch',
    fx: 'none',
    vol: 0.7,
    rev: false,
    mot: null,
    useMot: false,
    arp: false,
    layer: 0,
  }) as const;

/** A node of the song's character, without motifs. */
export function plainNode(song: SongState, draws: SongDraws, x: number, y: number): NodeRecord {
  const { random, pick, pickByWeight, between } = draws;
  const { char } = song;
  const len = pick(char?.lens ?? [4, 6, 8, 8, 12, 16, 16]);
  const share = char ? clamp(char.dens + (random() - 0.5) * 0.3, 0.05, 0.95) : 0.2 + random() * 0.5;
  const drawn = drawPattern(len, share, random);
  const inst = song.inst.length > 0 ? pickInstrument(song, draws) : instrumentOfMood(song, draws);
  const buf = grainOfKind(Math.floor(random() * bankSize), char?.kinds, song.seed);
  const duty = pick([0.125, 0.25, 0.5]);
  const mood = char && {
    div: Number(pickByWeight(char.divs)),
    fx: random() < char.noFx ? ('none' as EffectId) : pick(char.fx),
  };

  const habit = habitOf(inst);
  const pattern = habit.pattern?.(drawn, draws, char) ?? drawn;
  const div = mood && habit.reach ? clamp(mood.div, ...habit.reach) : pick(habit.freeDivs);
  const fx = mood ? habit.suits(mood.fx) : habit.freeFx(draws);
  const vol = between(habit.vol);
  const revChance = (habit.asksRev ? char?.revP : undefined) ?? habit.rev;
  return {
    id: song.nid,
    x,
    y,
    inst,
    buf,
    duty,
    div,
    fx,
    vol,
    ...pattern,
    rev: revChance !== undefined && random() < revChance,
    mute: false,
    free: pattern,
    mot: null,
    useMot: true,
    arp: false,
    layer: 0,
  };
}

/** A node that keeps a pattern of its own, whatever the song's motifs do. */
export const withOwnPattern = (node: NodeRecord, pattern: StepPattern): NodeRecord => ({
  ...node,
  ...pattern,
  free: pattern,
  useMot: false,
});

/** How far a node with a place of its own may step aside, as shares of the board. */
const steps = [0, 0.07, -0.07, 0.14, -0.14];

/**
 * The place across the board, or the nearest beside it where no other node would cover this one. It draws nothing, so
 * that numbers keep their songs.
 */
export function placeBeside(
  nodes: readonly NodeRecord[],
  { x, y }: { readonly x: number; readonly y: number },
): number {
  const isFree = (place: number) =>
    place > 0.03 &&
    place < 0.97 &&
    nodes.every((node) => Math.hypot(node.x - place, 0.9 * (node.y - y)) > 0.06);
  return steps.map((step) => x + step).find(isFree) ?? x;
}

/** A node that plays a part of the song: it follows the song's steps, not a loop. */
export function newRoleNode(
  song: SongState,
  draws: SongDraws,
  { x, y }: { readonly x: number; readonly y: number },
  part: Pick<NodeRecord, 'inst' | 'vol'> & { readonly sing: SongRole } & Partial<NodeRecord>,
): NodeRecord {
  const len = barSteps(song);
  return {
    ...withOwnPattern(newNode(song, draws, x, y), { len, pat: everyStep(len) }),
    x: placeBeside(song.nodes, { x, y }),
    mot: null,
    div: 16,
    fx: 'none',
    rev: false,
    singAuto: null,
    ...part,
  };
}

/** Whether new nodes may have the instrument. */
export const isPicked = ({ inst }: SongState, wanted: PickedInstrument): boolean =>
  inst.length === 0 || inst.includes(wanted);

/** One of the instruments that the person picked, rather one that suits the song. */
export function pickInstrument(song: SongState, draws: SongDraws): InstrumentId {
  const pal = song.char?.pal;
  let left = song.inst;
  for (const inst in mostOfInstrument) {
    if (left.length > 1 && isFull(song, inst)) left = left.filter((id) => id !== inst);
  }
  return soundingInstrument(song, draws, left, (inst) => 1 + (pal?.[inst] ?? 0) * 0.5);
}

const freePalette: Weights<PickedInstrument> = { glitch: 3.5, piano: 2.5, chip: 2.5, flow: 1.5 };

function instrumentOfMood(song: SongState, draws: SongDraws): InstrumentId {
  const palette = song.char?.pal ?? freePalette;
  const left = namesIn(palette).filter((inst) => !isFull(song, inst));
  return soundingInstrument(
    song,
    draws,
    left.length > 0 ? left : ['piano'],
    (inst) => palette[inst] ?? 1,
  );
}

const isFull = (song: SongState, inst: string): boolean =>
  song.nodes.filter((node) => node.inst === inst).length >= (mostOfInstrument[inst] ?? Infinity);

function soundingInstrument(
  { char }: SongState,
  { random, pick, pickByWeight }: SongDraws,
  list: readonly PickedInstrument[],
  weightOf: (inst: PickedInstrument) => number,
): InstrumentId {
  const inst = weightedChoice(list, weightOf, random);
  if (inst !== 'chip') return inst;
  return char?.chips ? pickByWeight(char.chips) : pick(chipInstruments);
}

/** The first grain from `index` on that is of one of the kinds; `index` when there is none. */
export function grainOfKind(
  index: number,
  kinds: readonly number[] | undefined,
  seed: string,
): number {
  if (!kinds) return index;
  const bank = grainKinds(seed);
  const offset = [...bank.slice(index), ...bank.slice(0, index)].findIndex((kind) =>
    kinds.includes(kind),
  );
  return offset < 0 ? index : (index + offset) % bankSize;
}
