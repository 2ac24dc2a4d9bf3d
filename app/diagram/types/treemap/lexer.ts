import type { TokenDef } from '../../kit/reading/table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  commentToken,
  titleTokenExcept,
} from '../../kit/reading/table-tokens';

const className = '[\\p{L}_][\\p{L}\\d_]';

const classDefinition: TokenDef<'CLASS_DEF'> = {
  name: 'CLASS_DEF',
  pattern: new RegExp(`classDef[\\t ]+${className}+(?:[\\t ]+[^;\\n\\r]*)?;?`, 'u'),
  first: 'c',
};

/** Blanks are tokens: those before a row tell how deep it lies. */
export const treemapTokens = [
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/\w/),
  { name: 'TREEMAP_KEYWORD', pattern: /treemap(?:-beta)?/, first: 't' },
  classDefinition,
  { name: 'STYLE_SEPARATOR', pattern: ':::' },
  { name: 'SEPARATOR', pattern: ':' },
  { name: 'COMMA', pattern: ',' },
  commentToken,
  { name: 'INDENTATION', pattern: /[\t ]+/, first: '\t ' },
  { name: 'NL', pattern: /\r?\n/, first: '\r\n', hidden: true },
  { name: 'ID2', pattern: new RegExp(`${className}*`, 'u') },
  { name: 'NUMBER2', pattern: /[\d_.,]+/, first: '0123456789_.,' },
  { name: 'STRING2', pattern: /"[^"]*"|'[^']*'/, first: '"\'' },
] as const;
