import {
  accDescrToken,
  accTitleToken,
  newlineToken,
  stringToken,
  titleTokenExcept,
  yamlToken,
  literalToken,
} from '../../kit/reading/table-tokens';
import { hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';

/** A name may hold hyphens, but not at its end. */
const idToken: TokenDef<'ID'> = { name: 'ID', pattern: /[\w\p{L}](?:[\w\p{L}-]*[\w\p{L}])?/u };

/** A word of the language; a name that begins like it is a name. */
const wordToken = <const Word extends string>(word: Word) => literalToken(word, idToken);

/** Dashes may also open front matter. */
const lineToken = <const Line extends string>(line: Line) => literalToken(line, yamlToken);

export const architectureTokens = [
  wordToken('architecture-beta'),
  wordToken('junction'),
  wordToken('service'),
  wordToken('column'),
  wordToken('group'),
  wordToken('align'),
  wordToken('row'),
  lineToken('--'),
  wordToken('in'),
  literalToken(':'),
  lineToken('-'),
  { name: 'ARROW_DIRECTION', pattern: /[LRTB]/, first: 'LRTB' } as const,
  { name: 'ARROW_GROUP', pattern: '{group}' } as const,
  { name: 'ARROW_INTO', pattern: /[<>]/, first: '<>' } as const,
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/[\w-]*\w/),
  stringToken,
  idToken,
  newlineToken,
  ...hiddenTokens,
  { name: 'ARCH_ICON', pattern: /\([\w:-]+\)/, first: '(' } as const,
  {
    name: 'ARCH_TITLE',
    pattern: /\[(?:"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[^\n\r[\]]+)\]/,
    first: '[',
  } as const,
];
