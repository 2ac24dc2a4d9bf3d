import type { SongLine } from '../composing/line-nodes';
import { activeEffect, usualVolume, type NodeRecord } from '../song/song-records';
import { playBuffer } from '../sound/note-voice';
import { noteBuffer } from '../sound/rendered-notes';
import { stepInBar, swungTime } from './bar-grid';
import type { SoundingBand } from './band';
import { bassNote } from './bass-line';
import { playBassNote } from './bass-voices';
import { drumHits } from './drum-line';
import { openChannel } from './node-channel';
import { volumeOf } from './node-level';

/**
 * A step of the node that plays the song's drums or bass. Where a person changed its pattern, the steps that they
 * switched off stay silent.
 */
export function lineStep(band: SoundingBand, node: NodeRecord, time: number): boolean {
  const isOwn = node.singAuto != null && node.pat !== node.singAuto;
  if (isOwn && !(node.pat & (1 << stepInBar(band, time)))) return false;
  const factor = volumeOf(band, node, time) / usualVolume;
  if (node.sing === 'drums') {
    const hits = drumHits(band, time);
    if (hits.length === 0) return false;
    const destination = openLine(band, node, 'drums', time);
    for (const { inst, midi, level } of hits) {
      const buffer = noteBuffer(band.sound, inst, midi, false);
      playBuffer(band.sound, buffer, swungTime(band, time), 1, level * factor, destination);
    }
    return true;
  }
  const note = node.sing === 'bass' && band.song.get().chord && bassNote(band, time);
  if (!note) return false;
  const louder = { ...note, level: note.level * factor };
  playBassNote(band, louder, swungTime(band, time), openLine(band, node, 'bass', time));
  return true;
}

export const openLine = (
  band: SoundingBand,
  node: NodeRecord,
  line: SongLine,
  time: number,
): AudioNode =>
  openChannel(band, node, { width: 0.5, time, fx: activeEffect(band.song.get(), node.fx), line });
