import { renderNote } from '../instruments/render-note';
import { silence } from '../instruments/signal-kit';
import { instrumentNames } from '../tables/instrument-names';
import { hearingRate } from './sound-measures';
import type { PictureRow } from './sound-picture';

/** From the lowest notes that nodes play to the highest. */
const notes = [31, 38, 45, 52, 59, 66, 73, 80, 87, 94];
const seconds = 0.8;

/** Each instrument climbs alone. What climbs down meanwhile is an error of its recipe. */
export function climbingNotes(): PictureRow[] {
  return Object.keys(instrumentNames)
    .filter((inst) => inst !== 'glitch' && inst !== 'flow')
    .map((inst) => {
      const samples = silence(seconds * notes.length, hearingRate);
      for (const [place, midi] of notes.entries()) {
        const note = renderNote(inst, midi, hearingRate);
        const from = place * seconds * hearingRate;
        samples.set(note.subarray(0, seconds * hearingRate), from);
      }
      return {
        title: inst,
        sound: { left: samples, right: samples },
        lines: notes.map((_, place) => place * seconds),
      };
    });
}
