import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import { keywordToken, newlineToken, stringToken } from '../../kit/reading/table-tokens';

const mark = <const Mark extends string>(name: Mark): TokenDef<Mark> => ({ name, pattern: name });

export const cynefinTokens = [
  mark('cynefin-beta:'),
  keywordToken('cynefin-beta'),
  mark('-->'),
  mark(':'),
  {
    name: 'DOMAIN_NAME',
    pattern: /complex|complicated|clear|chaotic|confusion/,
    first: 'c',
  } as const,
  ...documentTokens,
  stringToken,
  newlineToken,
  ...hiddenTokens,
];
