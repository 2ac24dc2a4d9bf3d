import { clamp, scaleIdOf } from '../harmony/pitch-sets';
import { weightedChoice } from '../harmony/weighted-choice';
import type { StylePick } from '../song/device-choices';
import type { SongDraws } from '../song/song-draws';
import type { SongCharacter } from '../song/song-records';
import { DEFAULT_HARM } from '../tables/chord-types';
import type { PickedInstrument } from '../tables/instrument-names';
import { FREE_MOOD, MOODS, moodsOf, type MusicMood } from '../tables/music-moods';
import { NO_STYLE, STYLES, styleById, type MusicStyle } from '../tables/music-styles';
import { PROG_DEFAULTS } from '../tables/named-progressions';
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
  const { R, wpick, between } = draws;
  const bpm = drawTempo(mood, kept, draws);
  const scale = mood.scales ? wpick(mood.scales) : drawScale(draws);
  const some = (chances: readonly [chance: number, low: number, high: number] | undefined) =>
    chances && R() < chances[0] ? between([chances[1], chances[2]]) : 0;
  const tex = {
    tape: mood.tex.tape ? between(mood.tex.tape) : 0,
    hiss: some(mood.tex.hiss),
    bit: some(mood.tex.bit),
  };

  const pal: Partial<Record<PickedInstrument, number>> = {};
  for (const inst of namesIn(mood.pal)) pal[inst] = (mood.pal[inst] ?? 0) * (0.6 + R() * 0.8);
  const root = Math.floor(R() * 12);
  const hasBass = R() < 0.85;
  const bassInst = wpick(mood.bass);
  const [drumChance, drumStyles = { sparse: 1 }] = mood.drums;
  const drums = R() < drumChance;
  const drumStyle = wpick(drumStyles);
  const ensemble = mood.song;
  const count = clamp(Math.round(pick.count * between(mood.count)), ensemble ? 0 : 3, 24);
  const dens = between(mood.dens);
  const links = mood.links * (0.5 + R());
  const linkWeight = () => 0.5 + R() * 2;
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
    ...harmonyOf(mood, style),
    ...(style.kit && { kit: style.kit }),
    ...(mood.dparts && { dparts: mood.dparts }),
    ...bandOf(mood, style, draws),
  };
}

function drawMood(
  { style, mood: name }: StylePick,
  kept: KeptTempos,
  { R, pick }: SongDraws,
): { readonly mood: MusicMood; readonly style: MusicStyle } {
  if (style === 'none') return { mood: FREE_MOOD, style: NO_STYLE };
  const picked = MOODS.find((mood) => mood.name === name && mood.style === style);
  const chosen = styleById(style) ?? pick(STYLES);
  const weightOf = (mood: MusicMood) => mood.w * (1 + (kept.get(mood.name)?.length ?? 0));
  return { mood: picked ?? weightedChoice(moodsOf(chosen.id), weightOf, R), style: chosen };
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
function drawScale({ R }: SongDraws): string {
  const above = Array.from({ length: 11 }, (_, step) => step + 1);
  let pcs: number[] = [];
  while (pcs.length < 3) pcs = [0, ...above.filter(() => R() < 0.5)];
  return scaleIdOf(pcs);
}

/** How the song's chords are chosen: as the style does it, with what the mood changes. */
export const harmonyOf = (
  mood: Pick<MusicMood, 'jazz' | 'harm' | 'prog'>,
  style: MusicStyle,
): Partial<SongCharacter> => ({
  ...(style.jazz && { jazz: { ...style.jazz, ...mood.jazz } }),
  ...((mood.harm ?? style.harm) && { harm: { ...(style.harm ?? DEFAULT_HARM), ...mood.harm } }),
  ...((mood.prog ?? style.prog) && { prog: { ...PROG_DEFAULTS, ...style.prog, ...mood.prog } }),
});

/** Who leads, and how the others play beside it, in moods with a band. */
function bandOf(
  { song }: MusicMood,
  style: MusicStyle,
  { wpick }: SongDraws,
): Partial<SongCharacter> {
  if (!song) return {};
  const acc = wpick(song.acc);
  const lead = wpick(song.lead);
  const songMeter = wpick(song.meters);
  return {
    song: { acc, feel: song.feel, ...(style.vary && { vary: style.vary }) },
    lead,
    leads: song.lead,
    songMeter,
    ...(song.duet && { duet: song.duet }),
  };
}
