import type { TokenDef } from '../../../kit/reading/table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  commentToken,
  directiveToken,
  keywordToken,
  stringToken,
  titleTokenExcept,
  yamlToken,
} from '../../../kit/reading/table-tokens';
import type { TokenCursor } from '../../../kit/reading/token-cursor';
import type { Expression } from './expression';

/** One of the four ways to write a grammar. */
export interface Notation {
  readonly table: readonly TokenDef[];
  /** The kind of its names, and the signs between a name and its rule; the last one is named in errors. */
  readonly name: string;
  readonly equals: readonly string[];
  readonly readExpression: (cursor: TokenCursor) => Expression;
  readonly unquote: (token: string) => string;
}

/** Letters of any language, digits and hyphens. */
export const nameToken = <const Name extends string>(name: Name): TokenDef<Name> => ({
  name,
  pattern: /[\p{L}_][\p{L}\d_-]*/u,
});

/** The first word of a source. */
export const headerToken = (word: string, name: TokenDef): TokenDef => ({
  ...keywordToken(word),
  longer: [name],
});

export const documentTokens = [
  titleTokenExcept(/[\p{L}\d_-]/u),
  accTitleToken,
  accDescrToken,
] as const;

/** Line breaks mean nothing: rules end with a semicolon. */
const blanksToken: TokenDef = {
  name: 'WHITESPACE',
  pattern: /[\t\r\n ]+/,
  first: '\t\r\n ',
  hidden: true,
};

export const hiddenTokens = [blanksToken, yamlToken, directiveToken, commentToken] as const;

export const blockCommentToken: TokenDef = {
  name: 'BLOCK_COMMENT',
  pattern: /\/\*[^]*?\*\//,
  first: '/',
  hidden: true,
  opener: /\/\*/,
};

export const quotedToken = <const Name extends string>(name: Name): TokenDef<Name> => ({
  ...stringToken,
  name,
});

const escapes: ReadonlyMap<string, string> = new Map([
  ['n', '\n'],
  ['r', '\r'],
  ['t', '\t'],
]);

/** The inside of a `quotedToken`. */
export const unquote = (token: string): string =>
  token.slice(1, -1).replace(/\\([^])/g, (_, char: string) => escapes.get(char) ?? char);

export const withoutQuotes = (token: string): string => token.slice(1, -1);
