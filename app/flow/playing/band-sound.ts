import { joinStops } from '~/base/join-stops';

import { labStore } from '../song/device-choices';
import type { SongState } from '../song/song-records';
import { setEchoTime } from '../sound/effect-buses';
import { buildBank } from '../sound/grain-bank';
import { scratchPlug } from '../sound/scratch-plug';
import { setMixVolume, setMoodLevel, setStereo } from '../sound/sound-graph';
import { applyTexture } from '../sound/tape-stage';
import { moodLevel } from '../tables/music-moods';
import type { Band, SoundingBand } from './band';
import { applyContextTone } from './listening-context';

/** Opens the sound with the first note. From then on it follows what the song says about it. */
export function openBandSound(band: Band): SoundingBand {
  const sounding = Object.assign(band, { sound: band.sound ?? band.world.openSound() });
  band.unfollow ??= followSong(sounding);
  return sounding;
}

function followSong(band: SoundingBand): () => void {
  const { song, view, sound } = band;
  let known: SongState | undefined;
  let wasPlaying = false;
  const follow = () => {
    const now = song.get();
    const { playing } = view.get();
    const { M, mono, seed, bpm, char } = now;
    if (M !== known?.M || playing !== wasPlaying) applyTexture(sound, M, playing);
    if (M.vol !== known?.M.vol) setMixVolume(sound, M.vol);
    if (char !== known?.char) setMoodLevel(sound, moodLevel(char?.name));
    if (mono !== known?.mono) setStereo(sound, mono);
    if (seed !== known?.seed) void buildBank(sound, seed);
    // A dotted eighth.
    if (bpm !== known?.bpm) setEchoTime(sound, (240 / bpm) * (3 / 16));
    void scratchPlug(sound, labStore.get().scratch);
    known = now;
    wasPlaying = playing;
  };
  follow();
  applyContextTone(band);
  const ends = [song, view, labStore].map((store) => store.subscribe(follow));
  return joinStops(ends);
}
