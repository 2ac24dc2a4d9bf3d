import { cleanAccDescription, cleanAccTitle, type DocumentTexts } from './document-texts';
import type { HandLexer } from './hand-lexer';
import { lineValue, valueUpTo, type AnyLexer, type LexerRules } from './lexer-modes';
import { findOrEnd, lineEndAt, matchesWordAt, skipSpaces } from './lexer-routines';
import { addToken, type TokenArrays } from './token-arrays';
import type { TokenReader } from './token-reader';

// "accTitle: …", "accDescr: …" and "accDescr { … }" give tokens of five kinds, whose numbers follow each other from a
// `base` on: the title's keyword and value, the description's keyword and value, and its block, which has no keyword.

interface AccStatement {
  readonly isTitle: boolean;
  readonly isBlock: boolean;
  /** Where what it says begins. */
  readonly value: number;
}

function accStatementAt(text: string, at: number, ignoreCase: boolean): AccStatement | undefined {
  const stands = (word: string) =>
    ignoreCase ? matchesWordAt(text, at, word.toLowerCase()) : text.startsWith(word, at);
  const isTitle = stands('accTitle');
  if (!isTitle && !stands('accDescr')) return undefined;
  const mark = skipSpaces(text, at + 'accTitle'.length);
  const isBlock = !isTitle && text.charAt(mark) === '{';
  if (!isBlock && text.charAt(mark) !== ':') return undefined;
  return { isTitle, isBlock, value: skipSpaces(text, mark + 1) };
}

/** Reads a whole statement, in any letter case, and returns where it ends; `at` when there is none. */
export function lexAccStatement(
  text: string,
  at: number,
  tokens: TokenArrays,
  base: number,
): number {
  const statement = accStatementAt(text, at, true);
  if (!statement) return at;
  const { isTitle, isBlock, value } = statement;
  if (isBlock) {
    const end = findOrEnd(text, '}', value);
    if (end > value) addToken(tokens, base + 4, text.slice(value, end), value);
    return Math.min(end + 1, text.length);
  }
  const end = lineEndAt(text, value);
  const keyword = isTitle ? base : base + 2;
  addToken(tokens, keyword, text.slice(at, value), at);
  addToken(tokens, keyword + 1, text.slice(value, end), value);
  return end;
}

/** The modes in which a lexer with modes reads what the statements say. */
export type AccMode = 'accTitle' | 'accDescr' | 'accDescrBlock';

export const accRules = (base: number): Readonly<Record<AccMode, LexerRules<AnyLexer>>> => ({
  accTitle: lineValue(base + 1),
  accDescr: lineValue(base + 3),
  accDescrBlock: valueUpTo('}', base + 4),
});

/** What stands for a value that the end of the text cut off. */
export const lastAccTokens = (base: number): readonly (readonly [AccMode, number])[] => [
  ['accTitle', base + 1],
  ['accDescr', base + 3],
  ['accDescrBlock', base + 4],
];

/** Takes the beginning of a statement and enters the mode that reads the rest. */
export function openAccStatement<Mode extends string>(
  lexer: HandLexer<Mode | AccMode>,
  base: number,
  ignoreCase = false,
): boolean {
  const statement = accStatementAt(lexer.text, lexer.at, ignoreCase);
  if (!statement) return false;
  const { isTitle, isBlock, value } = statement;
  if (isBlock) lexer.at = value;
  else lexer.emit(isTitle ? base : base + 2, value);
  lexer.enter(isBlock ? 'accDescrBlock' : isTitle ? 'accTitle' : 'accDescr');
  return true;
}

/** Takes the tokens of a statement and keeps what it says; false when none stands here. */
export function readAccStatement(reader: TokenReader, texts: DocumentTexts, base: number): boolean {
  if (reader.accept(base)) {
    texts.accTitle = cleanAccTitle(reader.expect(base + 1).trim());
  } else if (reader.accept(base + 2)) {
    texts.accDescr = cleanAccDescription(reader.expect(base + 3).trim());
  } else if (reader.kind === base + 4) {
    texts.accDescr = cleanAccDescription(reader.take().trim());
  } else {
    return false;
  }
  return true;
}
