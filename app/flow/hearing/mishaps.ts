import { twoPoles, type Samples } from '../instruments/signal-kit';
import type { HeardSong, Mishap } from './offline-song';
import type { ColumnName } from './song-figures';
import { hearingRate, type HeardSound } from './sound-measures';

export interface SpoiledCopy {
  readonly name: string;
  /** The column that must show it. */
  readonly column: ColumnName;
  /** What happens to the notes while they are played, or to the sound afterwards. */
  readonly mishap?: Mishap;
  readonly spoil?: (song: HeardSong) => HeardSound;
}

const bothSides =
  (change: (side: Samples, song: HeardSong) => Samples) =>
  (song: HeardSong): HeardSound => ({
    left: change(song.sound.left, song),
    right: change(song.sound.right, song),
  });

/** Copies of a good song that each miss one aim. A measure that doesn't hear it is worth nothing. */
export const spoiledCopies: readonly SpoiledCopy[] = [
  {
    name: '12 dB louder',
    column: 'lufs',
    spoil: bothSides((side) => side.map((value) => 4 * value)),
  },
  { name: 'notes up to 60 ms off', column: 'onTime', mishap: 'late' },
  { name: 'half a semitone up', column: 'scale', mishap: 'wrong' },
  {
    name: 'nothing above 1 kHz',
    column: 'slope',
    spoil: bothSides((side) => {
      const [once, twice] = [twoPoles(hearingRate), twoPoles(hearingRate)];
      return side.map((value) => twice(once(value, 1000), 1000));
    }),
  },
  {
    name: 'two silent bars',
    column: 'quiet',
    spoil: bothSides((side, { bars }) => {
      const [first, second] = bars.filter(({ section }) => section !== 'brk').slice(4);
      const at = (seconds = 0) => Math.round(seconds * hearingRate);
      return side.slice().fill(0, at(first?.from), at(second?.to));
    }),
  },
  { name: 'notes cut off', column: 'steps', mishap: 'cut' },
];
