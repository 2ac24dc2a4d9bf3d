import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import { keywordToken, newlineToken, stringToken, yamlToken } from '../../kit/reading/table-tokens';

export const packetTokens = [
  { name: 'packet-beta', pattern: 'packet-beta' },
  keywordToken('packet'),
  // Dashes may also open front matter.
  { name: '-', pattern: '-', longer: [yamlToken] },
  { name: '+', pattern: '+' },
  { name: ':', pattern: ':' },
  ...documentTokens,
  { name: 'INT', pattern: /(?:0|[1-9]\d*)(?!\.)/, first: '0123456789' },
  stringToken,
  newlineToken,
  ...hiddenTokens,
] as const;
