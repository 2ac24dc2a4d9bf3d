import { tokenNumbers } from '../../kit/reading/token-arrays';

/** As errors name them. */
export const tokenNames = [
  '$end',
  'STUCK',
  'SANKEY',
  'NEWLINE',
  'COMMA',
  'DQUOTE',
  'NON_ESCAPED_TEXT',
  'ESCAPED_TEXT',
  'EOF',
] as const;

export const token = tokenNumbers(tokenNames);
