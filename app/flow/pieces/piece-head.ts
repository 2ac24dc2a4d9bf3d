import { fieldsOf, numberOr, textOf } from '~/base/fields';

import { pitchName, scaleSteps, scaleTitle } from '../harmony/pitch-sets';
import { cleanMoodName } from './older-pieces';

/** What a list shows of a saved song. */
export interface PieceHead {
  /** The mood's name; "" for a song that was made by hand. */
  readonly mood: string;
  readonly bpm: number;
  /** "Rain, A Dorian, ♩78" */
  readonly summary: string;
  /** Steps of a whole note of the first six nodes. */
  readonly divs: readonly number[];
  /** When it was kept, in ms; null for pieces of older versions. */
  readonly savedAt: number | null;
}

export function pieceHead(value: unknown): PieceHead {
  const { char, root, scale, bpm, nodes, savedAt } = fieldsOf(value);
  const mood = cleanMoodName(textOf(fieldsOf(char).name));
  const tempo = numberOr(bpm, 66);
  const title = scaleSteps(textOf(scale)) ? scaleTitle(textOf(scale)) : 'Major';
  const key = `${pitchName(Math.round(numberOr(root, 0))).replace('#', '♯')} ${title}`;
  const first: readonly unknown[] = Array.isArray(nodes) ? nodes.slice(0, 6) : [];
  return {
    mood,
    bpm: tempo,
    summary: [mood, key, `♩${Math.round(tempo)}`].filter(Boolean).join(', '),
    divs: first.map((node) => numberOr(fieldsOf(node).div, 8)),
    savedAt: numberOr(savedAt, null),
  };
}
