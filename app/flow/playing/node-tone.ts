import { foldGrainRate } from '../instruments/grains';
import type { NodeRecord } from '../song/song-records';
import { grainHz, grainOf } from '../sound/grain-bank';
import { noteBuffer } from '../sound/rendered-notes';
import { isPitched } from '../tables/instrument-names';
import type { SoundingBand } from './band';

/** A sample, and the rate at which it gives the wanted note. */
export interface Tone {
  readonly buffer: AudioBuffer;
  readonly rate: number;
}

/** A node's own sound at a note: a rendered one, or its grain brought near it. */
export function toneOf(
  { sound }: SoundingBand,
  node: NodeRecord,
  midi: number,
  reversed: boolean = node.rev,
): Tone {
  if (isPitched(node)) {
    return { buffer: noteBuffer(sound, node.inst, midi, reversed, node.duty), rate: 1 };
  }
  const rate = foldGrainRate(grainHz(sound, node.buf), 2 ** ((midi - 60) / 12));
  return { buffer: grainOf(sound, node.buf, reversed), rate };
}
