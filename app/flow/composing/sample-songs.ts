import { dialStore, labStore, type LabFlags } from '../song/device-choices';
import { makeDraws, type SongDraws } from '../song/song-draws';
import { emptySong, type SongState } from '../song/song-records';
import type { MusicMood } from '../tables/music-moods';
import { newProgression } from './new-progression';
import { makeSong } from './new-song';

/** For tests: a song of a mood, with a progression of `bars` bars, and the draws that go on with it. */
export function sampleSong(
  { name, style }: MusicMood,
  seed: string,
  wanted: Partial<LabFlags> = {},
  bars = 8,
): { readonly song: SongState; readonly draws: SongDraws } {
  const draws = makeDraws(seed);
  const lab = { ...labStore.get(), ...wanted };
  const pick = { style, mood: name, count: 8 };
  const song = makeSong(emptySong, seed, draws, { lab, dials: dialStore.get(), pick });
  return { song: newProgression(song, draws, bars, lab), draws };
}
