import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import {
  keywordToken,
  literalToken,
  newlineToken,
  stringToken,
  yamlToken,
} from '../../kit/reading/table-tokens';

export const packetTokens = [
  literalToken('packet-beta'),
  keywordToken('packet'),
  // Dashes may also open front matter.
  literalToken('-', yamlToken),
  literalToken('+'),
  literalToken(':'),
  ...documentTokens,
  { name: 'INT', pattern: /(?:0|[1-9]\d*)(?!\.)/, first: '0123456789' },
  stringToken,
  newlineToken,
  ...hiddenTokens,
] as const;
