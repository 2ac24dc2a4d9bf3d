import type { Extension } from '@codemirror/state';

import { commentEnds } from './comment-ends';
import { fenceEdges } from './fence-edges';
import { halfFences } from './half-fences';
import { nestedCode } from './nested-code';
import { pastedLines } from './pasted-lines';
import { quotedLines } from './quoted-lines';
import { returnedText } from './returned-text';
import { wholeLines } from './whole-lines';
import { dropPlaces } from './drop-places';
import { wordsPlaces } from './words-place';

/**
 * Keeps quests, quotes, code and comments what they are, whatever the user does to them or beside them. The kit asks the last one
 * first: it sees the change as the user made it, and each of the others with what was added for those below.
 */
export const keptBlocks: Extension = [
  nestedCode,
  wordsPlaces,
  wholeLines,
  halfFences,
  fenceEdges,
  commentEnds,
  quotedLines,
  pastedLines,
  returnedText,
  dropPlaces,
];
