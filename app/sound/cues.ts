import { cueLabel } from './cue-label';
import { cueCategories, cueTable, type CueCategory, type CueScore } from './cue-table';

/** One short gesture in sound, named after what happens on the screen. */
export interface SoundCue extends CueScore {
  /** What callers play it by. */
  readonly name: string;
  readonly label: string;
  readonly category: CueCategory;
  /** It repeats until it is stopped. */
  readonly loop: boolean;
}

export const soundCues: readonly SoundCue[] = cueCategories.flatMap((category) =>
  Object.entries(cueTable[category]).map(([name, score]) => ({
    name,
    label: cueLabel(name),
    category,
    loop: category === 'loops',
    ...score,
  })),
);

const cues = new Map(soundCues.map((cue) => [cue.name, cue]));

export function cueByName(name: string): SoundCue {
  const cue = cues.get(name);
  if (!cue) throw new Error(`Unknown sound cue: ${name}`);
  return cue;
}
