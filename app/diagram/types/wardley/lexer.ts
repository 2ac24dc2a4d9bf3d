import { documentTokens, hiddenTokens } from '../../kit/reading/table-grammar';
import type { TokenDef } from '../../kit/reading/table-tokenizer';
import {
  newlineToken,
  numberToken,
  stringToken,
  yamlToken,
  literalToken,
} from '../../kit/reading/table-tokens';

/** A keyword is one even where a longer word begins with it: such names are written in quotes. */
const keyword = <const Name extends string>(name: Name, word: string): TokenDef<Name> => ({
  name,
  pattern: word,
});

const arrow = { name: 'ARROW', pattern: '->' } as const;
const linkArrow = { name: 'LINK_ARROW', pattern: /-->|-\.->|>|\+'[^'\n\r]*'(?:<>|<|>)/ } as const;

/** A hyphen inside a name is none that begins an arrow. */
const nameSign = String.raw`(?:[\p{L}\d_()&]|-(?!-?>|\.->))`;

export const wardleyTokens = [
  literalToken('['),
  literalToken(','),
  literalToken(']'),
  literalToken('@'),
  literalToken('/'),
  literalToken('('),
  literalToken(')'),
  literalToken('-', arrow, linkArrow, yamlToken),
  literalToken('{'),
  literalToken('}'),
  numberToken('WARDLEY_NUMBER', { whole: false }),
  arrow,
  { name: 'LINK_PORT', pattern: /\+<>|\+>|\+</, first: '+' } as const,
  linkArrow,
  { name: 'LINK_LABEL', pattern: /;[^\n\r]*/, first: ';' } as const,
  { name: 'STRATEGY', pattern: /build|buy|outsource|market/, first: 'bom' } as const,
  keyword('KW_WARDLEY', 'wardley-beta'),
  keyword('KW_SIZE', 'size'),
  keyword('KW_EVOLUTION', 'evolution'),
  keyword('KW_ANCHOR', 'anchor'),
  keyword('KW_COMPONENT', 'component'),
  keyword('KW_LABEL', 'label'),
  keyword('KW_INERTIA', 'inertia'),
  keyword('KW_EVOLVE', 'evolve'),
  keyword('KW_PIPELINE', 'pipeline'),
  keyword('KW_NOTE', 'note'),
  keyword('KW_ANNOTATIONS', 'annotations'),
  keyword('KW_ANNOTATION', 'annotation'),
  keyword('KW_ACCELERATOR', 'accelerator'),
  keyword('KW_DEACCELERATOR', 'deaccelerator'),
  {
    name: 'NAME_WITH_SPACES',
    pattern: new RegExp(
      String.raw`(?!title\s|accTitle|accDescr)\p{L}${nameSign}*(?:[\t ]+[\p{L}(]${nameSign}*)*`,
      'u',
    ),
  } as const,
  ...documentTokens,
  { name: 'INT', pattern: /(?:0|[1-9]\d*)(?!\.)/, first: '0123456789' } as const,
  stringToken,
  { name: 'ID', pattern: /[\p{L}\w](?:[\p{L}\w-]*[\p{L}\w])?/u } as const,
  newlineToken,
  ...hiddenTokens,
];
