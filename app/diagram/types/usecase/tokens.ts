/** The kinds of tokens, by the names that messages use. The order matters: the sets below are stretches of it. */
const kinds = [
  'EOF',
  'USECASE',
  'ACTOR',
  'SYSTEM_BOUNDARY',
  'END',
  'DIRECTION',
  'TD',
  'TB',
  'BT',
  'LR',
  'RL',
  'NOTE',
  'FOR',
  'JSON',
  'CLASS_DEF',
  'CLASS',
  'STYLE',
  'INCLUDE',
  'EXTEND',
  'TRUE',
  'FALSE',
  'IDENTIFIER',
  'NUMBER',
  'AT',
  'COMMA',
  'COLON',
  'HASH_COLOR',
  'CSS_IDENTIFIER',
  'CSS_ESCAPED_COMMA',
  'DASH',
  'DOT',
  'PERCENT',
  'CSS_PUNCTUATION',
  'LABEL_PUNCTUATION',
  'LABEL_SYMBOL',
  'PLAIN_STRING',
  'MARKDOWN_STRING',
  'UNCLOSED_MARKDOWN_STRING',
  'COMMENT',
  'NEWLINE',
  'ACC_DESCR_BLOCK',
  'ACC_TITLE_LINE',
  'ACC_DESCR_LINE',
  'JSON_DECLARATION_START',
  'JSON_OBJECT_LITERAL',
  'UNCLOSED_JSON_OBJECT_LITERAL',
  'GENERALIZATION',
  'DEPENDENCY_ARROW',
  'STEREOTYPE_START',
  'STEREOTYPE_END',
  'STEREOTYPE_TEXT',
  'UNCLOSED_STEREOTYPE_TEXT',
  'CLASS_SEPARATOR',
  'FORWARD_SOLID',
  'BACKWARD_SOLID',
  'FORWARD_CIRCLE',
  'BACKWARD_CIRCLE',
  'FORWARD_CROSS',
  'BACKWARD_CROSS',
  'MARKERLESS_SOLID',
  'METADATA_START',
  'LBRACE',
  'RBRACE',
  'LBRACKET',
  'RBRACKET',
  'LPAREN',
  'RPAREN',
] as const;

export type TokenKind = (typeof kinds)[number];
export type TokenSet = ReadonlySet<TokenKind>;

const kindsThrough = (last: TokenKind) => kinds.slice(1, kinds.indexOf(last) + 1);

/** Keywords and identifiers. */
export const wordKinds: TokenSet = new Set(kindsThrough('IDENTIFIER'));
/** What an unquoted label is made of. */
export const labelKinds: TokenSet = new Set(kindsThrough('LABEL_SYMBOL'));
export const labelOrStringKinds: TokenSet = new Set(kindsThrough('MARKDOWN_STRING'));

export const arrowKinds = [
  'DEPENDENCY_ARROW',
  'GENERALIZATION',
  'FORWARD_SOLID',
  'BACKWARD_SOLID',
  'MARKERLESS_SOLID',
  'FORWARD_CIRCLE',
  'BACKWARD_CIRCLE',
  'FORWARD_CROSS',
  'BACKWARD_CROSS',
] as const satisfies readonly TokenKind[];

export const nameKinds = [
  'IDENTIFIER',
  'PLAIN_STRING',
  'MARKDOWN_STRING',
] as const satisfies readonly TokenKind[];

/** A stretch of the parsed text. */
export type Span = readonly [start: number, end: number];

/** The tokens of a text as lists of equal length. They end with as many `EOF`s as the parser may look ahead. */
export interface UseCaseTokens {
  readonly kinds: readonly TokenKind[];
  readonly starts: readonly number[];
  readonly ends: readonly number[];
}
