import { documentTokens, hiddenTokens } from '../../kit/table-grammar';
import { keywordToken, newlineToken } from '../../kit/table-tokens';

export const infoTokens = [
  keywordToken('showInfo'),
  keywordToken('info'),
  ...documentTokens,
  newlineToken,
  ...hiddenTokens,
];
