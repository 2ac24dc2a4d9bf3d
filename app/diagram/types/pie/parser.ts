import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { pieTokens } from './lexer';
import { addSection, newPieModel, type PieModel } from './model';

const kindOf = kindsOf(pieTokens);

export function parsePie(text: string, title: string | undefined): PieModel {
  const model = newPieModel();
  const cursor = new TokenCursor(tokenizeByTable(text, pieTokens, 'pie'), pieTokens, 'pie');
  skipLineBreaks(cursor);
  cursor.expect(kindOf('pie'));
  model.showData = cursor.accept(kindOf('showData'));
  skipLineBreaks(cursor);
  while (cursor.kind >= 0) {
    if (!readDocumentText(cursor, model)) readSection(cursor, model);
    endStatement(cursor);
  }
  model.title ||= title;
  return model;
}

function readSection(cursor: TokenCursor, model: PieModel): void {
  if (cursor.name !== 'STRING') cursor.fail('a section, a title, or a line break');
  const label = unquoteString(cursor.take());
  cursor.expect(kindOf(':'));
  addSection(model, label, Number(cursor.expect(kindOf('NUMBER_PIE'))));
}
