import { fieldsOf, numberOr, textOf, type Fields } from '~/base/fields';

import { followLines, setLine } from '../composing/line-nodes';
import { swapMotifs } from '../composing/motifs';
import { colourChords } from '../composing/new-progression';
import { isChordCode } from '../harmony/chord-codes';
import { scaleSteps } from '../harmony/pitch-sets';
import type { Dials } from '../song/device-choices';
import { makeDraws, type ReadySong } from '../song/song-draws';
import { emptySong, type BassPattern, type MixRecord, type SongState } from '../song/song-records';
import { readTheme } from '../song/song-theme';
import { chordTypes } from '../tables/chord-types';
import { drumKitNames, drumStyleNames } from '../tables/drum-names';
import { bassInstrumentNames, pickableInstruments } from '../tables/instrument-names';
import { songMeters } from '../tables/song-meters';
import { listOf, nameIn, oneOf, patternOf, stepsIn, wholeWithin, within } from './checked-values';
import { attachSongRoles } from './older-pieces';
import { readCharacter } from './read-character';
import { cleanDrumPattern } from './read-drums';
import { readLinks, readNodes } from './read-nodes';

/** What of the song before stays where a piece says nothing, and what the person wants of all songs. */
interface PieceWishes {
  readonly M: MixRecord;
  readonly motif: boolean;
  readonly dials: Dials;
}

/**
 * Builds a whole song from a saved piece, a file or another device's data, whatever those hold: each field is
 * checked, and has a value that stands in for it. Null for what is no piece at all.
 */
export function readPiece(value: unknown, { M, motif, dials }: PieceWishes): ReadySong | null {
  const saved = fieldsOf(value);
  if (!Array.isArray(saved.nodes)) return null;
  const seed = typeof saved.seed === 'number' ? String(saved.seed) : textOf(saved.seed);
  const draws = makeDraws(seed);
  const char = readCharacter(saved.char);
  const nodes = readNodes(saved.nodes);
  const hasRoles = nodes.some(({ sing }) => sing !== undefined);

  let song: SongState = {
    ...emptySong,
    ...readPlaying(saved, dials),
    ...readHarmony(saved),
    ...readLines(saved),
    seed,
    char,
    M: readMix(saved.M, M),
    mono: saved.mono === true,
    inst: listOf(Array.isArray(saved.inst) ? saved.inst : [saved.inst], (inst) =>
      nameIn(pickableInstruments, inst),
    ),
    motif: saved.motif === true,
    motifs: listOf(saved.motifs, (motif) => patternOf(motif)),
    nodes: hasRoles ? nodes : attachSongRoles(nodes, char),
    links: readLinks(saved.links, nodes),
    nid: Math.max(0, ...nodes.map(({ id }) => id)) + 1,
  };
  const { prog, cols, prog2, chord, drums, bass } = song;
  if (cols.length !== prog.length) song = colourChords(song, draws);
  if (drums) song = setLine(song, 'drums', true, draws);
  if (chord && bass) song = setLine(song, 'bass', true, draws);
  if (song.motif !== motif) song = swapMotifs({ ...song, motif }, draws);
  return {
    song: followLines({ ...song, prog2 }),
    reps: prog.length > 0 ? wholeWithin(saved.reps, [1, 4], 3) : 0,
    draws,
  };
}

/** The fastest tempo that a mood draws. By hand, songs go up to 200. */
const fastest = 208;

function readPlaying(saved: Fields, dials: Dials): Partial<SongState> {
  const bpm = numberOr(saved.bpm, 0) || 66;
  // Once there was a single switch for all that changes by itself.
  const isAuto = (flag: unknown, usual = true) =>
    typeof flag === 'boolean' ? flag : usual && saved.auto !== false;
  const older = fieldsOf(saved.char).swing8;
  const isOlder = saved.swingGrid === undefined && typeof older === 'number';
  return {
    bpm: bpm > fastest ? 200 : Math.max(40, bpm),
    evo: within(saved.evo, [0, 1], 0.3),
    sway: within(saved.sway, [0, 1], 0),
    autoProg: isAuto(saved.autoProg),
    autoKey: isAuto(saved.autoKey, dials.key === 'flow'),
    autoNodes: isAuto(saved.autoNodes, dials.nodes === 'flow'),
    autoParts: isAuto(saved.autoParts, dials.parts === 'flow'),
    tempoMark: oneOf(['rit', 'accel'] as const, saved.tempoMark) ?? '',
    breathMark: saved.breathMark === true,
    meter: nameIn(songMeters, saved.meter) ?? '4/4',
    theme: readTheme(saved.theme),
    layers: saved.layers === true,
    macro: oneOf(['arc', 'form'] as const, saved.macro) ?? 'random',
    swing: within(isOlder ? older : saved.swing, [0, 1], 0),
    swingGrid: isOlder || saved.swingGrid === 8 ? 8 : 16,
  };
}

function readMix(value: unknown, before: MixRecord): MixRecord {
  const saved = fieldsOf(value);
  const fader = (name: keyof MixRecord, otherwise = before[name]) =>
    within(saved[name], [0, 1], otherwise);
  return {
    vol: fader('vol'),
    dens: fader('dens'),
    spread: fader('spread'),
    gate: fader('gate'),
    send: fader('send'),
    tape: fader('tape', 0),
    hiss: fader('hiss', 0),
    bit: fader('bit', 0),
  };
}

const colourWords: ReadonlySet<unknown> = new Set([
  '7',
  '9',
  'sus',
  ...chordTypes.map(({ id }) => id),
]);

const isColour = (value: unknown): value is string =>
  typeof value === 'string' && (colourWords.has(value) || isChordCode(value));

function readHarmony(saved: Fields): Partial<SongState> {
  const scale = textOf(saved.scale);
  const prog = readDegrees(saved.prog);
  const halves = readDegrees(saved.prog2);
  const prog2 = halves.length === prog.length ? halves : [];
  const colours = (value: unknown, { length }: readonly number[]): (string | null)[] =>
    Array.isArray(value) && value.length === length
      ? value.map((colour: unknown) => (isColour(colour) ? colour : null))
      : [];
  return {
    scale: scaleSteps(scale) ? scale : 'major',
    root: wholeWithin(saved.root, [0, 11], 0),
    chord: saved.chord === true,
    color: saved.color === true,
    cadence: saved.cadence === true,
    prog,
    cols: colours(saved.cols, prog),
    prog2,
    cols2: colours(saved.cols2, prog2),
    hand: saved.hand === true && prog.length > 0,
    progEvery: wholeWithin(saved.progEvery, [0, 8], 0),
  };
}

/** Up to 8 bars, or the 16 of a song with a band. Anything else is no progression. */
function readDegrees(value: unknown): readonly number[] {
  const degrees = listOf(value, (degree) => oneOf([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11], degree));
  const isWhole = Array.isArray(value) && degrees.length === value.length;
  return isWhole && (degrees.length <= 8 || degrees.length === 16) ? degrees : [];
}

/** Drums and bass. */
const readLines = (saved: Fields): Partial<SongState> => ({
  bass: saved.bass !== false,
  bassInst: nameIn(bassInstrumentNames, saved.bassInst) ?? 'piano',
  bassPat: readBassPattern(saved.bassPat),
  bassMode: oneOf(['changes', 'pedal', 'rest'] as const, saved.bassMode) ?? 'pattern',
  drums: saved.drums === true,
  drumStyle: nameIn(drumStyleNames, saved.drumStyle) ?? 'back',
  drumKit: nameIn(drumKitNames, saved.drumKit) ?? '',
  drumPat: cleanDrumPattern(saved.drumPat),
});

function readBassPattern(value: unknown): BassPattern | null {
  const { div, pat, plain } = fieldsOf(value);
  const steps = stepsIn(pat, 20);
  if ((div !== 8 && div !== 16) || steps === 0) return null;
  return { div, pat: steps, ...(plain === true && { plain }) };
}
