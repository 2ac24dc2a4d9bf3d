import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { infoTokens } from './lexer';
import type { InfoModel } from './model';

const kindOf = kindsOf(infoTokens);

export function parseInfo(text: string, title: string | undefined): InfoModel {
  const model: InfoModel = { type: 'info' };
  const cursor = new TokenCursor(tokenizeByTable(text, infoTokens, 'info'), infoTokens, 'info');
  skipLineBreaks(cursor);
  cursor.expect(kindOf('info'));
  skipLineBreaks(cursor);
  if (cursor.accept(kindOf('showInfo'))) skipLineBreaks(cursor);
  while (cursor.kind >= 0) {
    if (!readDocumentText(cursor, model)) cursor.fail('a title or the end of input');
    endStatement(cursor);
  }
  model.title ||= title;
  return model;
}
