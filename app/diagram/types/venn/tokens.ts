import { tokenNumbers } from '../../kit/reading/token-arrays';

/** As errors name them. */
export const tokenNames = [
  '$end',
  'INVALID',
  'EOF',
  'NEWLINE',
  'VENN',
  'TITLE',
  'SET',
  'UNION',
  'TEXT',
  'INDENT_TEXT',
  'STYLE',
  'BRACKET_LABEL',
  'NUMERIC',
  'HEXCOLOR',
  'RGBCOLOR',
  'RGBACOLOR',
  'IDENTIFIER',
  'STRING',
  'COMMA',
  'COLON',
] as const;

export const token = tokenNumbers(tokenNames);
