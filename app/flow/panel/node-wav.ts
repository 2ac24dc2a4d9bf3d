import { saveFile } from '~/ui/save-file';

import { noteName } from '../harmony/pitch-sets';
import type { Band } from '../playing/band';
import { openBandSound } from '../playing/band-sound';
import { toneOf } from '../playing/node-tone';
import { baseNote } from '../playing/sounding-pitches';
import type { NodeRecord } from '../song/song-records';
import { writeWav } from '../sound/wav-file';
import { isPitched } from '../tables/instrument-names';

/** Gives the user one note of a node, or its grain, as it is before all effects. */
export function saveNodeSound(band: Band, node: NodeRecord): void {
  const pitch = baseNote(band, node);
  const { buffer } = toneOf(openBandSound(band), node, pitch);
  const sound = writeWav([buffer.getChannelData(0)], buffer.sampleRate);
  const name = isPitched(node) ? noteName(pitch) : node.buf;
  const { seed } = band.song.get();
  saveFile(new Blob([sound], { type: 'audio/wav' }), `sound-${seed}-${name}.wav`);
}
