import { isDigitCode } from '../../engine/character-tests';
import { hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  keywordToken,
  titleTokenExcept,
  literalToken,
} from '../../kit/reading/table-tokens';
import { isNameCode } from '../../kit/reading/unicode-letters';

/** A name: letters, digits and underscores, no digit first. */
const identifier: TokenDef<'EM_ID'> = {
  name: 'EM_ID',
  match(source, at) {
    if (isDigitCode(source.charCodeAt(at))) return -1;
    let end = at;
    while (isNameCode(source.charCodeAt(end))) end++;
    return end;
  },
};

/** A word that may also begin a name. */
const word = <const Word extends string>(text: Word) => literalToken(text, identifier);

export const eventModelTokens = [
  { ...keywordToken('eventmodeling'), longer: [identifier] },
  word('resetframe'),
  word('readmodel'),
  word('processor'),
  word('timeframe'),
  word('command'),
  word('entity'),
  word('event'),
  word('jsobj'),
  word('figma'),
  word('given'),
  word('json'),
  word('salt'),
  word('html'),
  word('text'),
  word('data'),
  word('note'),
  word('when'),
  word('then'),
  word('rmo'),
  word('cmd'),
  word('evt'),
  word('pcr'),
  word('uri'),
  literalToken('->>'),
  word('gwt'),
  word('ui'),
  word('md'),
  word('tf'),
  literalToken('[['),
  literalToken(']]'),
  word('rf'),
  literalToken('`'),
  literalToken('.'),
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/\w/),
  identifier,
  { name: 'EM_FID', pattern: /\d{1,3}/, first: '0123456789' } as const,
  {
    name: 'EM_DATA_INLINE',
    pattern: /\{[^\n\r]*\}|"[^\n\r]*"|'[^\n\r]*'/,
    first: '{"\'',
  } as const,
  {
    name: 'EM_DATA_BLOCK',
    pattern: /\{[\t ]*\r?\n(?:[^]*?\r?\n)?\}(?:\r?\n|(?!\S))/,
    first: '{',
  } as const,
  { name: 'EM_WS', pattern: /\s+/, hidden: true } as const,
  ...hiddenTokens,
  {
    name: 'EM_ML_COMMENT',
    pattern: /\/\*[^]*?\*\//,
    first: '/',
    opener: /\/\*/,
    hidden: true,
  } as const,
  { name: 'EM_SL_COMMENT', pattern: /\/\/[^\n\r]*/, first: '/', hidden: true } as const,
];
