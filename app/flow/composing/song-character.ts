import { clamp } from '~/base/numbers';

import { scaleIdOf } from '../harmony/pitch-sets';
import { weightedChoice } from '../harmony/weighted-choice';
import type { StylePick } from '../song/device-choices';
import type { SongDraws } from '../song/song-draws';
import type { SongCharacter } from '../song/song-records';
import { usualChordWeights } from '../tables/chord-types';
import type { PickedInstrument } from '../tables/instrument-names';
import { moodsOf, musicMoods, openMood, type MusicMood } from '../tables/music-moods';
import { musicStyles, openStyle, styleById, type MusicStyle } from '../tables/music-styles';
import { usualProgressionRules } from '../tables/named-progressions';
import type { Range } from '../tables/weights';
import { namesIn } from './table-names';

/** The tempos of the songs that the person kept, by mood: new songs lean towards them. */
export type KeptTempos = ReadonlyMap<string, readonly number[]>;

/** Draws a mood as the person picked it, and from that mood what makes this one song. */
export function drawCharacter(
  pick: StylePick,
  draws: SongDraws,
  kept: KeptTempos = new Map(),
): SongCharacter {
  const { mood, style } = drawMood(pick, kept, draws);
  const { random, pickByWeight, between } = draws;
  const bpm = drawTempo(mood, kept, draws);
  const scale = mood.scales ? pickByWeight(mood.scales) : drawScale(draws);
  const some = (chances: readonly [chance: number, low: number, high: number] | undefined) =>
    chances && random() < chances[0] ? between([chances[1], chances[2]]) : 0;
  const tex = {
    tape: mood.tex.tape ? between(mood.tex.tape) : 0,
    hiss: some(mood.tex.hiss),
    bit: some(mood.tex.bit),
  };

  const pal: Partial<Record<PickedInstrument, number>> = {};
  for (const inst of namesIn(mood.pal)) pal[inst] = (mood.pal[inst] ?? 0) * (0.6 + random() * 0.8);
  const root = Math.floor(random() * 12);
  const hasBass = random() < 0.85;
  const bassInst = pickByWeight(mood.bass);
  const [drumChance, drumStyles = { sparse: 1 }] = mood.drums;
  const drums = random() < drumChance;
  const drumStyle = pickByWeight(drumStyles);
  const ensemble = mood.song;
  const count = clamp(Math.round(pick.count * between(mood.count)), ensemble ? 0 : 3, 24);
  const dens = between(mood.dens);
  const links = mood.links * (0.5 + random());
  const linkWeight = () => 0.5 + random() * 2;
  const linkW = { sync: linkWeight(), pos: linkWeight(), jump: linkWeight() };
  const sway = between(mood.sway);
  const swing = between(mood.swing ?? style.swing);

  return {
    name: mood.name,
    char: mood.name,
    style: style.id,
    pal,
    bpm,
    scale,
    tex,
    root,
    bassInst,
    drums,
    drumStyle,
    count,
    dens,
    links,
    linkW,
    sway,
    swing,
    e: clamp((bpm - 50) / 100, 0, 1),
    chord: true,
    bass: hasBass && ensemble?.bass !== false,
    bassModes: mood.bassModes,
    divs: mood.divs,
    lens: mood.lens,
    fx: mood.fx,
    noFx: mood.noFx,
    yTop: mood.yTop ?? 0.06,
    ySpan: mood.ySpan ?? 0.7,
    quirks: mood.quirks,
    quirkP: mood.quirkP,
    dust: mood.dust ?? 0,
    kick: style.kick,
    arpP: mood.arpP ?? 0,
    swingGrid: style.swingGrid,
    melodyP: style.melodyP ?? 0,
    halfHarm: mood.halfHarm ?? style.halfHarm ?? false,
    ...(mood.chips && { chips: mood.chips }),
    ...(mood.kinds && { kinds: mood.kinds }),
    ...(mood.revP !== undefined && { revP: mood.revP }),
    ...(mood.slowHarm && { slowHarm: true }),
    ...(mood.meters && { meters: mood.meters }),
    ...harmonyOf(mood, style),
    ...(style.kit && { kit: style.kit }),
    ...(mood.dparts && { dparts: mood.dparts }),
    ...bandOf(mood, style, draws),
  };
}

function drawMood(
  { style, mood: name }: StylePick,
  kept: KeptTempos,
  { random, pick }: SongDraws,
): { readonly mood: MusicMood; readonly style: MusicStyle } {
  if (style === 'none') return { mood: openMood, style: openStyle };
  const picked = musicMoods.find((mood) => mood.name === name && mood.style === style);
  const chosen = styleById(style) ?? pick(musicStyles);
  const weightOf = (mood: MusicMood) => mood.weight * (1 + (kept.get(mood.name)?.length ?? 0));
  return { mood: picked ?? weightedChoice(moodsOf(chosen.id), weightOf, random), style: chosen };
}

function drawTempo({ name, bpm }: MusicMood, kept: KeptTempos, { between }: SongDraws): number {
  const drawn = Math.round(between(bpm));
  const liked = (kept.get(name) ?? []).filter((tempo) => isWithin(tempo, bpm));
  if (liked.length === 0) return drawn;
  const mean = liked.reduce((sum, tempo) => sum + tempo, 0) / liked.length;
  return Math.round((drawn + mean) / 2);
}

const isWithin = (value: number, [low, high]: Range): boolean => value >= low && value <= high;

/** Any scale at all, of three notes or more. */
function drawScale({ random }: SongDraws): string {
  const above = Array.from({ length: 11 }, (_, step) => step + 1);
  let pitches: number[] = [];
  while (pitches.length < 3) pitches = [0, ...above.filter(() => random() < 0.5)];
  return scaleIdOf(pitches);
}

/** How the song's chords are chosen: as the style does it, with what the mood changes. */
export const harmonyOf = (
  mood: Pick<MusicMood, 'jazz' | 'harm' | 'prog'>,
  style: MusicStyle,
): Partial<SongCharacter> => ({
  ...(style.jazz && { jazz: { ...style.jazz, ...mood.jazz } }),
  ...((mood.harm ?? style.harm) && {
    harm: { ...(style.harm ?? usualChordWeights), ...mood.harm },
  }),
  ...((mood.prog ?? style.prog) && {
    prog: { ...usualProgressionRules, ...style.prog, ...mood.prog },
  }),
});

/** Who leads, and how the others play beside it, in moods with a band. */
function bandOf(
  { song }: MusicMood,
  style: MusicStyle,
  { pickByWeight }: SongDraws,
): Partial<SongCharacter> {
  if (!song) return {};
  const acc = pickByWeight(song.acc);
  const lead = pickByWeight(song.lead);
  const songMeter = pickByWeight(song.meters);
  return {
    song: { acc, feel: song.feel, ...(style.vary && { vary: style.vary }) },
    lead,
    leads: song.lead,
    songMeter,
    ...(song.duet && { duet: song.duet }),
  };
}
