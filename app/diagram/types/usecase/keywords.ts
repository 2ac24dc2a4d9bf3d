import { matchesWordAt } from '../../kit/reading/lexer-routines';
import type { TokenKind } from './tokens';

/** In the order in which they are tried. */
const keywords: readonly (readonly [word: string, kind: TokenKind])[] = [
  ['actor', 'ACTOR'],
  ['systemBoundary', 'SYSTEM_BOUNDARY'],
  ['style', 'STYLE'],
  ['end', 'END'],
  ['extend', 'EXTEND'],
  ['direction', 'DIRECTION'],
  ['TD', 'TD'],
  ['TB', 'TB'],
  ['BT', 'BT'],
  ['LR', 'LR'],
  ['RL', 'RL'],
  ['note', 'NOTE'],
  ['for', 'FOR'],
  ['false', 'FALSE'],
  ['json', 'JSON'],
  ['classDef', 'CLASS_DEF'],
  ['class', 'CLASS'],
  ['include', 'INCLUDE'],
  ['true', 'TRUE'],
  ['usecase-beta', 'USECASE'],
];

const anyLetterCase: ReadonlySet<TokenKind> = new Set(['INCLUDE', 'EXTEND']);

/** The keyword that the text goes on with, and perhaps the rest of a longer word. */
export const matchKeyword = (text: string, at: number): (typeof keywords)[number] | undefined =>
  keywords.find(([word, kind]) =>
    anyLetterCase.has(kind) ? matchesWordAt(text, at, word) : text.startsWith(word, at),
  );
