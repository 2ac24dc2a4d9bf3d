import type { SongState } from '../song/song-records';
import { beatSpread, melodyLead } from './band-measures';
import { energyInHarmony, notesOnTime, stepsIn } from './dry-measures';
import type { HeardSong, StartedNote } from './offline-song';
import {
  bentShare,
  mean,
  measureSound,
  mixed,
  peakBetween,
  spectrumLine,
  type HeardSound,
  type SoundFigures,
} from './sound-measures';

/** What is known of a song by its sound. A file has only the first members; shares are in percent. */
export interface SongFigures extends SoundFigures {
  readonly name: string;
  readonly mood: string;
  readonly bent: number;
  /** The peak of the quietest bar outside a break, in dBFS. */
  readonly quiet?: number;
  /** How many struck and plucked notes begin on time. */
  readonly onTime?: number;
  readonly inScale?: number;
  readonly inChord?: number;
  readonly hasHeldBass?: boolean;
  readonly steps?: number;
  /** In ms, and in dB. */
  readonly spread?: number;
  readonly melody?: number;
}

/** What a file of such a sound tells. The usual volume is taken for granted. */
export const figuresOfFile = (name: string, sound: HeardSound): SongFigures => ({
  ...measureSound(sound),
  name,
  mood: '',
  bent: 100 * bentShare(sound, 0.8),
});

export function figuresOfSong(
  name: string,
  mood: string,
  { sound, song, notes, bars }: HeardSong,
): SongFigures {
  const peaks = bars
    .filter(({ section }) => section !== 'brk')
    .map(({ from, to }) => peakBetween(sound, from, to));
  return {
    ...measureSound(sound),
    name,
    mood,
    bent: 100 * bentShare(sound, song.M.vol),
    quiet: Math.min(...peaks),
    spread: beatSpread({ song, notes, bars }),
  };
}

/** Instruments whose notes begin with a stroke that can be found in the sound. */
const struck: ReadonlySet<string> = new Set([
  'piano',
  'mallet',
  'pluck',
  'box',
  'bell',
  'vibes',
  'guitar',
  'nylon',
  'harp',
  'pizz',
  'ep',
  'dx',
  'cut',
  'bstring',
  'slap',
  'finger',
]);

/** What the graph takes: the tape stage 12 ms, the compressor 6. */
const latency = 0.018;
/** As many tell enough. */
const mostNotes = 200;

/** What only a song without effects, texture, drums and grains can tell. */
export function figuresOfDrySong({ sound, song, notes, bars }: HeardSong): Partial<SongFigures> {
  const mono = mixed(sound);
  const due = notes.filter((note) => struck.has(note.inst) && standsAlone(note, notes));
  const every = Math.ceil(due.length / mostNotes);
  const judged = due
    .filter((_, place) => place % every === 0)
    .map(({ time, inst, midi }) => ({ time: time + latency, midi: sounding(inst, midi) }));
  const harmony = energyInHarmony(mono, bars);
  return {
    onTime: 100 * notesOnTime(mono, judged),
    inScale: 100 * harmony.scale,
    inChord: 100 * harmony.chord,
    hasHeldBass: holdsBass(song),
    steps: stepsIn(
      mono,
      notes.map(({ time }) => time + latency),
    ).length,
  };
}

/** What a song with a melody tells when the melody and all others are played apart. */
export const figuresOfMelody = (
  melody: HeardSong,
  others: HeardSong,
): Pick<SongFigures, 'melody'> => ({ melody: melodyLead(melody, others) });

/** Whether no other note begins so soon before or after that the two can't be told apart. */
const standsAlone = ({ time }: StartedNote, notes: readonly StartedNote[]): boolean =>
  notes.every((other) => {
    const distance = Math.abs(other.time - time);
    return distance < 0.005 || distance > 0.065;
  });

/** Bells and music boxes sound an octave above their notes. */
const sounding = (inst: string, midi: number): number =>
  inst === 'bell' || inst === 'box' ? midi + 12 : midi;

const holdsBass = ({ bass, bassMode }: SongState): boolean => bass && bassMode === 'pedal';

interface Column {
  readonly title: string;
  readonly of: (figures: SongFigures) => number | undefined;
  readonly least?: (figures: SongFigures) => number;
  readonly most?: number;
  /** Only the mean of all songs has to keep within the bounds. */
  readonly isOfAll?: boolean;
}

const always = (value: number) => () => value;

const columns: readonly Column[] = [
  { title: 'LUFS', of: ({ lufs }) => lufs, least: always(-27), most: -9 },
  { title: 'peak', of: ({ truePeak }) => truePeak, most: -1 },
  { title: 'bent %', of: ({ bent }) => bent, most: 1, isOfAll: true },
  {
    title: 'dB/oct',
    of: ({ octaves }) => spectrumLine(octaves).slope,
    least: always(-8),
    most: -4,
    isOfAll: true,
  },
  {
    title: 'off it',
    of: ({ octaves }) => spectrumLine(octaves).farthest,
    most: 8,
    isOfAll: true,
  },
  { title: 'quiet', of: ({ quiet }) => quiet, least: always(-45) },
  { title: 'mono', of: ({ monoLoss }) => monoLoss, most: 3 },
  { title: 'begin %', of: ({ onTime }) => onTime, least: always(80) },
  { title: 'scale %', of: ({ inScale }) => inScale, least: always(80) },
  {
    title: 'chord %',
    of: ({ inChord }) => inChord,
    least: ({ hasHeldBass }) => (hasHeldBass ? 45 : 70),
  },
  { title: 'steps', of: ({ steps }) => steps, most: 0 },
  { title: 'apart ms', of: ({ spread }) => spread, most: 12 },
  { title: 'tune dB', of: ({ melody }) => melody, least: always(0) },
];

const nameWidth = 26;
const width = 9;

export const head = (): string =>
  ''.padEnd(nameWidth) + columns.map(({ title }) => title.padStart(width)).join('');

/** One line of the table; "!" marks what lies outside its aim. */
export function line(figures: SongFigures, isMean = false): string {
  const cells = columns.map(({ of, least = always(-Infinity), most = Infinity, isOfAll }) => {
    const value = of(figures);
    if (value === undefined || Number.isNaN(value)) return '–'.padStart(width);
    const isMissed = (isMean || !isOfAll) && (value > most || value < least(figures));
    return (value.toFixed(1) + (isMissed ? '!' : ' ')).padStart(width);
  });
  return figures.name.padEnd(nameWidth) + cells.join('');
}

/** The mean of several songs. Their spectra count as if all were equally loud. */
export function meanOf(name: string, songs: readonly SongFigures[]): SongFigures {
  const of = (read: (figures: SongFigures) => number | undefined) => {
    const known = songs.map((song) => read(song) ?? Number.NaN).filter(Number.isFinite);
    return known.length > 0 ? mean(known) : Number.NaN;
  };
  const octaves = (songs[0]?.octaves ?? []).map((_, place) => {
    const powers = songs.map(
      ({ octaves: levels, lufs }) => 10 ** (((levels[place] ?? 0) - lufs) / 10),
    );
    return 10 * Math.log10(mean(powers));
  });
  return {
    name,
    mood: '',
    octaves,
    lufs: of(({ lufs }) => lufs),
    truePeak: of(({ truePeak }) => truePeak),
    monoLoss: of(({ monoLoss }) => monoLoss),
    bent: of(({ bent }) => bent),
    quiet: of(({ quiet }) => quiet),
    onTime: of(({ onTime }) => onTime),
    inScale: of(({ inScale }) => inScale),
    inChord: of(({ inChord }) => inChord),
    steps: of(({ steps }) => steps),
    spread: of(({ spread }) => spread),
    melody: of(({ melody }) => melody),
  };
}

/** Whether a mood is, on the whole, as loud as the others. */
export const isAsLoudAsOthers = ({ lufs }: SongFigures): boolean => lufs > -21 && lufs < -12;
