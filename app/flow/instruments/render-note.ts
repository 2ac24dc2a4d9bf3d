import { bowedStrings } from './bowed-strings';
import { chipVoice } from './chip-voices';
import { drumKitNote } from './drum-kits';
import { electricPianos } from './electric-pianos';
import { hammeredPiano } from './hammered-piano';
import { percussion } from './percussion';
import { pluckedStrings } from './plucked-strings';
import { sawVoices } from './saw-voices';
import type { Samples } from './signal-kit';
import { struckMetal } from './struck-metal';
import { windVoices } from './wind-voices';

/** What a worker renders: a note, or the grain whose draws begin with a seed. */
export type RenderingTask =
  | {
      readonly inst: string;
      readonly midi: number;
      readonly sampleRate: number;
      readonly duty: number;
    }
  | { readonly grain: number };

type Recipe = (midi: number, sampleRate: number) => Samples;

const recipes = new Map<string, Recipe>([
  ...(['kedm', 'khard', 'k80', 'k808', 'drum'] as const).map((kit): [string, Recipe] => [
    kit,
    (midi, sampleRate) => drumKitNote(kit, midi, sampleRate),
  ]),
  ['piano', hammeredPiano],
  ...Object.entries<Recipe>({
    ...percussion,
    ...pluckedStrings,
    ...bowedStrings,
    ...sawVoices,
    ...windVoices,
    ...electricPianos,
    ...struckMetal,
  }),
]);

/**
 * One note of an instrument, the same for the same arguments. The duty is the square's. A name that no
 * instrument has gives noise.
 */
export const renderNote = (inst: string, midi: number, sampleRate: number, duty = 0.25): Samples =>
  recipes.get(inst)?.(midi, sampleRate) ?? chipVoice(inst, midi, sampleRate, duty);
