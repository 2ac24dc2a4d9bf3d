import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import {
  keywordToken,
  newlineToken,
  stringToken,
  literalToken,
} from '../../kit/reading/table-tokens';

export const cynefinTokens = [
  literalToken('cynefin-beta:'),
  keywordToken('cynefin-beta'),
  literalToken('-->'),
  literalToken(':'),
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
