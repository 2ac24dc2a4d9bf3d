import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import { keywordToken, newlineToken, stringToken } from '../../kit/reading/table-tokens';

const colon: TokenDef<':'> = { name: ':', pattern: ':' };

const number: TokenDef<'NUMBER_PIE'> = {
  name: 'NUMBER_PIE',
  pattern: /-?(?:\d+\.\d+|0|[1-9]\d*)(?!\.)/,
  first: '-0123456789',
};

export const pieTokens = [
  keywordToken('showData'),
  keywordToken('pie'),
  colon,
  number,
  ...documentTokens,
  stringToken,
  newlineToken,
  ...hiddenTokens,
];
