import { firstHalfChord } from '../composing/bar-chords';
import { plainBass } from '../composing/motifs';
import type { ChordRecord } from '../harmony/scale-chords';
import { barSteps, bpmNow } from './bar-grid';
import type { Band } from './band';
import { breathRest } from './node-level';
import { chordAt, inScale, stepIn } from './sounding-pitches';

export interface BassNote {
  readonly midi: number;
  readonly level: number;
  readonly isDownbeat: boolean;
  /** Seconds for which it is held; missing where it rings until the next one. */
  readonly length?: number;
}

/** A root where the bass plays it: from G#1 up to G2. */
export const bassRoot = ({ root }: { readonly root: number }): number =>
  (root > 7 ? 24 : 36) + root;

/** What the bass plays on a sixteenth, if anything. */
export function bassNote(band: Band, time: number): BassNote | undefined {
  const song = band.song.get();
  const pattern = (song.motif && song.bassPat) || plainBass;
  const units = (time - band.gridStart) / (240 / bpmNow(band) / pattern.div);
  const unit = Math.round(units);
  if (Math.abs(units - unit) > 0.001 || breathRest(band, time)) return undefined;
  if (song.bassMode === 'rest' || band.section.name === 'brk') return undefined;
  const place = unit % Math.max(1, Math.round((barSteps(band) * pattern.div) / 16));
  const chord = chordAt(band, time);
  const isDownbeat = place === 0;
  if (song.bassMode !== 'pattern') {
    if (!isDownbeat || !chord) return undefined;
    const isHeld = song.bassMode === 'changes' && chordBefore(band, time)?.name === chord.name;
    const midi = bassRoot(song.bassMode === 'pedal' ? song : chord);
    return isHeld ? undefined : { midi, level: 0.32, isDownbeat };
  }

  const isSet = pattern.pat & (1 << (place % pattern.div));
  if (!isSet || !chord || isThinnedOut(band, place, pattern.div)) return undefined;
  const root = bassRoot(chord);
  if (isDownbeat) return { midi: root, level: 0.34, isDownbeat };
  if (pattern.plain) return { midi: root + chord.fifth, level: 0.2, isDownbeat };
  const { random, pick } = band.draws;
  const isLast = place >= 0.75 * pattern.div && song.prog.length > 0;
  const midi =
    isLast && random() < 0.35
      ? stepIn(
          bassRoot(firstHalfChord(song, band.harmony.bar % song.prog.length)),
          -1,
          inScale(band),
        )
      : root + pick([0, chord.fifth, chord.fifth, 12]);
  return { midi, level: 0.24, isDownbeat };
}

/** The chord of the bar before. */
const chordBefore = ({ harmony }: Band, time: number): ChordRecord | undefined =>
  harmony.chords.filter(({ time: start }) => start <= time + 1e-4).at(-2)?.chord;

function isThinnedOut({ song, breath: { density } }: Band, place: number, div: number): boolean {
  if (song.get().sway <= 0) return false;
  return (density < 0.3 && place !== 0) || (density < 0.55 && place % (div / 4) !== 0);
}
