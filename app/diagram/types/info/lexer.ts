import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import { keywordToken, newlineToken } from '../../kit/reading/table-tokens';

export const infoTokens = [
  keywordToken('showInfo'),
  keywordToken('info'),
  ...documentTokens,
  newlineToken,
  ...hiddenTokens,
];
