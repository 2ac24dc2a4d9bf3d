import { clamp } from '~/base/numbers';

import { memberAt } from '../harmony/weighted-choice';
import type { SongDraws } from '../song/song-draws';
import {
  changeNode,
  type BassPattern,
  type NodeRecord,
  type SongState,
  type StepPattern,
} from '../song/song-records';
import type { StyleId } from '../tables/music-styles';
import { spreadSteps, stepMask, stepsOf, turnSteps } from './step-masks';
import { missedSyncopation, syncopation } from './syncopation';

interface MotifWishes {
  /** The share of steps that sound. */
  readonly dens?: number;
  readonly style?: StyleId;
}

/** The two or three rhythms that a song's nodes share. */
export function makeMotifs(draws: SongDraws, wishes: MotifWishes): StepPattern[] {
  const count = draws.random() < 0.5 ? 3 : 2;
  return Array.from({ length: count }, () => makeMotif(draws, wishes));
}

function makeMotif(draws: SongDraws, { dens = 0.35, style }: MotifWishes): StepPattern {
  const { random, pick } = draws;
  const len = pick([5, 7, 8, 12, 16, 16]);
  const share = clamp(dens + (random() - 0.5) * 0.3, 0.15, 0.8);
  const hits = clamp(Math.round(len * share), 1, len - 1);
  let pat = spreadSteps(len, hits, random() < 0.5 ? 0 : Math.floor(random() * len));
  if (random() < 0.2) pat |= randomStep(len, draws);
  if (style === undefined) return { len, pat };

  const missed = (mask: number) => missedSyncopation((syncopation(mask, len) * 16) / len, style);
  for (let tries = 0; tries < 6 && missed(pat) > 0; tries += 1) {
    let other = spreadSteps(len, hits, Math.floor(random() * len));
    if (random() < 0.5) other |= randomStep(len, draws);
    if (missed(other) < missed(pat)) pat = other;
  }
  return { len, pat };
}

const randomStep = (len: number, { random }: SongDraws): number => 1 << Math.floor(random() * len);

/** A motif as one node plays it: as it is, turned, thinner, fuller or at half speed. */
export function motifVariant(motifs: readonly StepPattern[], draws: SongDraws): StepPattern {
  const { random, pick } = draws;
  const others = motifs.slice(1);
  const { len, pat } = random() < 0.45 || others.length === 0 ? memberAt(motifs, 0) : pick(others);
  const kind = random();
  if (kind < 0.3) return { len, pat };
  if (kind < 0.55) return { len, pat: turnSteps(pat, len, 1 + Math.floor(random() * (len - 1))) };
  if (kind < 0.7) return { len, pat: thinned(pat, len, 0.6, draws) };
  if (kind < 0.85) {
    let fuller = pat;
    for (let more = 1 + Math.floor(random() * 2); more > 0; more -= 1) {
      fuller |= randomStep(len, draws);
    }
    return { len, pat: fuller };
  }
  if (2 * len > 16) return { len, pat };
  return { len: 2 * len, pat: stepMask(...stepsOf(pat, len).map((step) => 2 * step)) };
}

/** The first onset stays, the others by chance. */
export const thinned = (pat: number, len: number, chance: number, { random }: SongDraws): number =>
  stepMask(...stepsOf(pat, len).filter((_, place) => place === 0 || random() < chance));

/** Changes one of the song's motifs by one onset, and lets two nodes take up what came of it. */
export function growMotif(song: SongState, draws: SongDraws): SongState {
  if (song.motifs.length === 0) return song;
  const place = Math.floor(draws.random() * song.motifs.length);
  const grown = changeOneOnset(memberAt(song.motifs, place), draws);
  let next: SongState = { ...song, motifs: song.motifs.with(place, grown) };
  if (!song.motif) return next;
  const followers = song.nodes.filter(({ useMot }) => useMot);
  for (let times = 0; times < 2 && followers.length > 0; times += 1) {
    const { id } = draws.pick(followers);
    const mot = motifVariant(next.motifs, draws);
    next = changeNode(next, id, { mot, ...mot });
  }
  return next;
}

function changeOneOnset({ len, pat }: StepPattern, draws: SongDraws): StepPattern {
  const { random, pick } = draws;
  const onsets = stepsOf(pat, len);
  const kind = random();
  if (kind < 0.15 && onsets.length < len - 1) return { len, pat: pat | randomStep(len, draws) };
  const onset = pick(onsets);
  const without = pat & ~(1 << onset);
  if (kind < 0.25 && onsets.length > 2) return { len, pat: without };
  const neighbour = (onset + (random() < 0.5 ? len - 1 : 1)) % len;
  return pat & (1 << neighbour) ? { len, pat } : { len, pat: without | (1 << neighbour) };
}

/**
 * Follows the song's `motif` switch after it changed: nodes that go with motifs put their own pattern away or
 * take it out again.
 */
export function swapMotifs(song: SongState, draws: SongDraws): SongState {
  let { motifs } = song;
  if (song.motif && motifs.length === 0) {
    const shares = song.nodes.map(({ pat, len }) => stepsOf(pat, len).length / len);
    const sum = shares.reduce((total, share) => total + share, 0);
    motifs = makeMotifs(draws, shares.length > 0 ? { dens: sum / shares.length } : {});
  }
  const swapped = (node: NodeRecord): NodeRecord => {
    const { len, pat, free, useMot } = node;
    if (!useMot) return node;
    if (song.motif) {
      const mot = node.mot ?? motifVariant(motifs, draws);
      return { ...node, free: { len, pat }, mot, ...mot };
    }
    return node.mot ? { ...node, mot: { len, pat }, ...free } : node;
  };
  return { ...song, motifs, nodes: song.nodes.map(swapped) };
}

/** The bass plays on the bar line and on some of the motif's onsets. */
export function bassFrom({ len, pat }: StepPattern, { random }: SongDraws): BassPattern {
  const div = len <= 8 ? 8 : 16;
  const later = stepsOf(pat, Math.min(len, div)).filter((step) => step > 0 && random() < 0.6);
  return { div, pat: stepMask(0, ...later) };
}

/** The first and the fifth eighth. */
export const plainBass: BassPattern = { div: 8, pat: 0b1_0001, plain: true };
