import { isChordCode } from '../harmony/chord-codes';
import { chordAtDegree, simpleChord, type ChordRecord } from '../harmony/scale-chords';
import type { LabFlags } from '../song/device-choices';
import type { SongState } from '../song/song-records';
import { simpleScales } from '../tables/named-scales';

/** Whether chords have more than three notes. One who chose a progression by hand hears it as it was chosen. */
export const hasColours = ({ color, hand }: SongState): boolean => color || hand;

/** Whether the song only swings between two chords, with patterns that never begin anew. */
export const pendulum = ({ char, scale }: SongState, lab: Pick<LabFlags, 'pendulum'>): boolean =>
  lab.pendulum && char?.style === 'dream' && simpleScales[scale] !== undefined;

/** The chord with which bar `i` of the progression begins. */
export function firstHalfChord(song: SongState, i: number): ChordRecord {
  const { scale, root, prog, cols, color } = song;
  const degree = prog[i] ?? 0;
  const col = cols[i] ?? null;
  return simpleScales[scale] && !(col && isChordCode(col))
    ? simpleChord(scale, root, degree, color ? col : null)
    : codedChord(song, degree, col);
}

/** The chord of the bar's second half, where it has another one. */
function secondHalfChord(song: SongState, i: number): ChordRecord | null {
  const { prog, cols, prog2, cols2 } = song;
  const degree = prog2[i];
  if (prog2.length !== prog.length || degree === undefined) return null;
  const col = cols2[i] ?? null;
  return degree === prog[i] && col === (cols[i] ?? null) ? null : codedChord(song, degree, col);
}

const codedChord = (song: SongState, degree: number, col: string | null): ChordRecord =>
  chordAtDegree(
    song.scale,
    song.root,
    degree,
    col,
    hasColours(song),
    song.char?.jazz !== undefined,
  );

/** What bar `i` of the progression sounds like, with its second half. */
export function barChord(song: SongState, i: number): ChordRecord {
  const mid = secondHalfChord(song, i);
  const chord = firstHalfChord(song, i);
  return mid ? { ...chord, mid } : chord;
}
