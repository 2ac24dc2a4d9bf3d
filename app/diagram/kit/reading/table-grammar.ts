import { cleanAccDescription, cleanAccTitle, type DocumentTexts } from './document-texts';
import {
  accDescrToken,
  accTitleToken,
  commentToken,
  directiveToken,
  titleToken,
  whitespaceToken,
  yamlToken,
} from './table-tokens';
import type { TokenDef } from './table-tokenizer';
import type { TokenCursor } from './token-cursor';
import { accDescrText, accTitleText, titleText } from './token-texts';

/** The statements that every language of this kind has; `readDocumentText` reads them. */
export const documentTokens = [accDescrToken, accTitleToken, titleToken] as const;

/** What every language of this kind skips; the last definitions of its table. */
export const hiddenTokens = [whitespaceToken, yamlToken, directiveToken, commentToken] as const;

/** Leads from the name of a table's token to its kind. */
export function kindsOf<Name extends string>(
  table: readonly TokenDef<Name>[],
): (name: Name) => number {
  const kinds = new Map(table.map(({ name }, kind) => [name, kind]));
  return (name) => kinds.get(name) ?? -1;
}

/** Takes the current token when it is one of the `documentTokens`, and notes what it says. */
export function readDocumentText(cursor: TokenCursor, texts: DocumentTexts): boolean {
  switch (cursor.name ?? '') {
    case 'TITLE':
      texts.title = titleText(cursor.take());
      return true;
    case 'ACC_TITLE':
      texts.accTitle = cleanAccTitle(accTitleText(cursor.take()));
      return true;
    case 'ACC_DESCR':
      texts.accDescr = cleanAccDescription(accDescrText(cursor.take()));
      return true;
    default:
      return false;
  }
}

export function skipLineBreaks(cursor: TokenCursor): void {
  while (cursor.name === 'NEWLINE') cursor.i++;
}

/** Passes the line break that must follow a statement, unless the text ends, and the empty lines after it. */
export function endStatement(cursor: TokenCursor): void {
  if (cursor.kind >= 0 && cursor.name !== 'NEWLINE') {
    cursor.fail('a line break or the end of input');
  }
  skipLineBreaks(cursor);
}
