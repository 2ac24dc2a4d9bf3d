import type { Band } from '../playing/band';
import { enterSong } from '../playing/playback';
import { beginForm } from '../playing/song-form';
import { dialStore, labStore } from '../song/device-choices';
import { readPiece } from './read-piece';

/** Nothing changes by itself. */
const still = { autoProg: false, autoKey: false, autoNodes: false, autoParts: false };

/**
 * Has the band go on with a saved song; with `isStill`, exactly as it was saved. Fails, and changes nothing, where
 * the value is none.
 */
export function loadPiece(band: Band, value: unknown, { isStill = false } = {}): void {
  const { M } = band.song.get();
  const ready = readPiece(value, { M, motif: labStore.get().motif, dials: dialStore.get() });
  if (!ready) throw new Error('Flow 곡이 아니에요.');
  // In the middle of the form it would soon have other chords.
  beginForm(band);
  enterSong(band, isStill ? { ...ready, song: { ...ready.song, ...still } } : ready);
}
