import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import {
  keywordToken,
  newlineToken,
  numberToken,
  stringToken,
} from '../../kit/reading/table-tokens';

const colon: TokenDef<':'> = { name: ':', pattern: ':' };

export const pieTokens = [
  keywordToken('showData'),
  keywordToken('pie'),
  colon,
  numberToken('NUMBER_PIE', { signed: true }),
  ...documentTokens,
  stringToken,
  newlineToken,
  ...hiddenTokens,
];
