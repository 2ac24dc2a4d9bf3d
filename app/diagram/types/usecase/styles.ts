import type { TokenWalk } from './token-walk';
import { wordKinds, type TokenKind, type TokenSet } from './tokens';

/** What values are made of beside words, in the order in which messages tell it. */
const valueKinds = [
  'PLAIN_STRING',
  'NUMBER',
  'HASH_COLOR',
  'CSS_IDENTIFIER',
  'CSS_ESCAPED_COMMA',
  'DASH',
  'DOT',
  'PERCENT',
  'CSS_PUNCTUATION',
  'COLON',
  'LPAREN',
  'RPAREN',
  'LBRACKET',
  'RBRACKET',
  'LBRACE',
  'RBRACE',
  'AT',
  'MARKERLESS_SOLID',
] as const satisfies readonly TokenKind[];
const valueSet: TokenSet = new Set([...wordKinds, ...valueKinds]);

/** Declarations such as "fill:#f9f", separated by commas. A comma in a value is written with a backslash. */
export function readStyles(walk: TokenWalk): readonly string[] {
  const styles = [readDeclaration(walk)];
  while (walk.accept('COMMA')) styles.push(readDeclaration(walk));
  return styles;
}

function readDeclaration(walk: TokenWalk): string {
  const [start] = walk.span;
  const isCustom = walk.accept('MARKERLESS_SOLID');
  if (!wordKinds.has(walk.kind) && (isCustom || walk.kind !== 'CSS_IDENTIFIER')) {
    throw isCustom
      ? walk.expected('WORD')
      : walk.noneOf(['WORD', 'CSS_IDENTIFIER', 'MARKERLESS_SOLID']);
  }
  walk.take();
  walk.expect('COLON');
  if (!valueSet.has(walk.kind)) {
    throw walk.failure(
      'Expecting: expecting at least one iteration which starts with one of these possible Token sequences::' +
        `\n  <[${['WORD', ...valueKinds].join('] ,[')}]>\nbut found: '${walk.text}'`,
    );
  }
  while (valueSet.has(walk.kind)) walk.take();
  return walk.body.slice(start, walk.passedEnd).replaceAll('\\,', ',');
}
