import type { NodeRecord } from '../song/song-records';
import { grainOf } from '../sound/grain-bank';
import { playBuffer, type VoiceOptions } from '../sound/note-voice';
import { sleepWhenSilent, wakeSound } from '../sound/sleeping';
import { isPitched } from '../tables/instrument-names';
import { playOf, type Band, type SoundingBand } from './band';
import { openBandSound } from './band-sound';
import { volumeOf } from './node-level';
import { toneOf, type Tone } from './node-tone';
import { baseNote } from './sounding-pitches';

/** Answers a touch of the node on the board with its sound. Devices only flash. */
export function tapSound(band: Band, node: NodeRecord): void {
  if (!node.part) {
    const sounding = openBandSound(band);
    const tone = toneOf(sounding, node, baseNote(band, node));
    const duration = isPitched(node) ? undefined : Math.min(1.2, tone.buffer.duration);
    playNow(sounding, tone, (0.5 * volumeOf(band, node)) / 0.7, { duration });
  }
  playOf(band, node.id).flash = 1;
}

/** Lets a new or moved node be heard as it will sound. */
export function hear(band: Band, node: NodeRecord): void {
  const sounding = openBandSound(band);
  playNow(sounding, toneOf(sounding, node, baseNote(band, node)), 0.5);
  playOf(band, node.id).flash = 1;
}

/** Plays a grain of the song as it is. */
export function audition(band: Band, grain: number): void {
  const sounding = openBandSound(band);
  playNow(sounding, { buffer: grainOf(sounding.sound, grain, false), rate: 1 }, 0.5);
}

function playNow(
  band: SoundingBand,
  { buffer, rate }: Tone,
  gain: number,
  options?: VoiceOptions,
): void {
  const { sound } = band;
  void wakeSound(sound);
  playBuffer(sound, buffer, sound.context.currentTime + 0.02, rate, gain, sound.master, options);
  if (!band.view.get().playing) sleepWhenSilent(sound);
}
