import { isBlankCode, isNewlineCode } from '../../engine/character-tests';
import type { TokenDef, TokenMatcher } from '../../kit/reading/table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  commentToken,
  keywordToken,
  newlineToken,
  titleTokenExcept,
} from '../../kit/reading/table-tokens';

/** What a name can't begin with, and what ends it behind a blank. */
const nameBarrier = /:::|icon\(|##/y;
const nameEnd = /:::[\t ]*[\p{L}_]|icon\(|##|%%/uy;

const startsWith = (pattern: RegExp, source: string, at: number) => {
  pattern.lastIndex = at;
  return pattern.test(source);
};

/** A name ends with its line, or before an annotation or a comment. Each run of blanks is looked behind once. */
const matchBareName: TokenMatcher = (source, start) => {
  if (/["']/.test(source.charAt(start)) || startsWith(nameBarrier, source, start)) return -1;
  let at = start;
  while (at < source.length && !isNewlineCode(source.charCodeAt(at))) {
    let next = at;
    while (isBlankCode(source.charCodeAt(next))) next++;
    if (next > at && startsWith(nameEnd, source, next)) break;
    at = next > at ? next : at + 1;
  }
  return at;
};

const bareName: TokenDef<'BARE_NAME'> = { name: 'BARE_NAME', match: matchBareName };

/** Blanks are tokens: those before a name tell how deep it lies. */
export const treeViewTokens = [
  { ...keywordToken('treeView-beta'), longer: [bareName] },
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/(?!%%)[^\n\r]/),
  { name: 'CLASS_ANNOTATION', pattern: /[\t ]*:::[\t ]*[\p{L}_][\p{L}\d_-]*/u, first: '\t :' },
  {
    name: 'ICON_ANNOTATION',
    pattern: /[\t ]*icon\((?:[\w-]+(?::[\w-]+)?)?\)/,
    first: '\t i',
  },
  { name: 'DESC_ANNOTATION', pattern: /[\t ]*##[^\n\r]*/, first: '\t #' },
  commentToken,
  { name: 'INDENTATION', pattern: /[\t ]+/, first: '\t ' },
  { name: 'QUOTED_NAME', pattern: /"[^"]*"|'[^']*'/, first: '"\'' },
  { ...newlineToken, hidden: true },
  bareName,
] as const;
