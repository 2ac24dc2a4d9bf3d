import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, type RandomSource } from '../harmony/weighted-choice';
import type { SongBars, SongEvent } from '../song/song-events';
import type { NodeRecord, SongRole, SongState } from '../song/song-records';
import type { InstrumentId } from '../tables/instrument-names';
import { strike, type BandMaker } from './accompanist';
import { bossaBand } from './bossa-guitar';
import { cityBand } from './city-band';
import { noteAbove } from './close-voicing';
import { balladBand, bigBand, compBand, pompeBand } from './jazz-band';
import { houseBand, kaiwaiBand, pianoBand } from './keyboard-band';
import type { MeterGrid } from './melody-grid';

/** A part that is composed. Drums follow patterns of their own. */
export type PlanRole = Exclude<SongRole, 'drums'>;

type BandPart = readonly [role: PlanRole, inst: InstrumentId, volume?: number];

/** Who plays beside the melody, by the mood's accompaniment: on what, and how loud; `usualVolume` if missing. */
export const accompaniments: Readonly<Partial<Record<string, readonly BandPart[]>>> = {
  ballad: [
    ['chord', 'piano'],
    ['bass', 'piano'],
  ],
  comp: [
    ['chord', 'piano'],
    ['bass', 'bstring'],
  ],
  big: [
    ['chord', 'guitar'],
    ['bass', 'bstring'],
    ['pad', 'sax', 0.5],
  ],
  jballad: [
    ['chord', 'piano'],
    ['bass', 'bstring'],
  ],
  pompe: [
    ['chord', 'guitar'],
    ['bass', 'bstring'],
  ],
  house: [
    ['chord', 'ep'],
    ['bass', 'tri'],
    ['pad', 'square', 0.5],
  ],
  kaiwai: [
    ['chord', 'ep'],
    ['bass', 'saw'],
    ['pad', 'sawsyn', 0.5],
  ],
  coast: [
    ['chord', 'dx'],
    ['bass', 'slap'],
    ['pad', 'cut', 0.5],
    ['sect', 'brass'],
  ],
  night: [
    ['chord', 'dx'],
    ['bass', 'finger'],
    ['pad', 'cut', 0.5],
    ['sect', 'strings'],
  ],
  bossa: [
    ['chord', 'nylon'],
    ['bass', 'bstring'],
  ],
};

/** Whether the song's bass is composed. Otherwise the bass line follows the chords by itself. */
export const hasComposedBass = ({ char }: Pick<SongState, 'char'>): boolean =>
  char?.song !== undefined &&
  (accompaniments[char.song.acc] ?? []).some(([role]) => role === 'bass');

/** Whether a node plays the drums or a bass that isn't composed: they follow the song by themselves. */
export const isLine = (
  song: Pick<SongState, 'char'>,
  { sing }: Pick<NodeRecord, 'sing'>,
): boolean => sing === 'drums' || (sing === 'bass' && !hasComposedBass(song));

const makers: Readonly<Partial<Record<string, BandMaker>>> = {
  ballad: pianoBand,
  comp: compBand,
  big: bigBand,
  jballad: balladBand,
  pompe: pompeBand,
  house: houseBand,
  kaiwai: kaiwaiBand,
  coast: (grid, random) => cityBand(false, grid, random),
  night: (grid, random) => cityBand(true, grid, random),
  bossa: bossaBand,
};

/** What the band plays over the chords, one a bar. After the last one comes the first. */
export function accompany(
  acc: string,
  chords: readonly ChordRecord[],
  grid: MeterGrid,
  random: RandomSource,
): SongBars {
  const play = makers[acc]?.(grid, random);
  return chords.map((chord, bar) => {
    const next = memberAt(chords, (bar + 1) % chords.length);
    const events = play?.(chord, next) ?? [];
    return events.some(({ role }) => role === 'pad') ? events : [...events, ...pad(chord, grid)];
  });
}

/** Held notes, for whoever gives a node the part of a pad that the band doesn't have. */
function pad({ root, pitches }: ChordRecord, { length }: MeterGrid): SongEvent[] {
  const low = noteAbove(root, 36) + 12;
  const notes = pitches.map((pitch) => noteAbove(pitch, low));
  return strike(notes, { start: 0, len: length, level: 0.16, role: 'pad' });
}
