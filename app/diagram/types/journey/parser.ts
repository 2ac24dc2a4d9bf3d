import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexJourney } from './lexer';
import { addTask, newJourneyModel, type JourneyModel } from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = {
  type: 'journey',
  // Errors have always called the end "1".
  names: ['1', ...tokenNames.slice(1)],
};

const statementNames = [
  'EOF',
  'SPACE',
  'NEWLINE',
  'title',
  'acc_title',
  'acc_descr',
  'acc_descr_multiline_value',
  'section',
  'taskName',
];

export function parseJourney(text: string, title: string | undefined): JourneyModel {
  const model = newJourneyModel();
  model.title = title;
  const reader = new TokenReader(lexJourney(text), language, text);
  reader.expect(token.journey);
  while (reader.kind !== token.EOF) {
    if (!readAccStatement(reader, model, token.acc_title)) readStatement(reader, model);
  }
  return model;
}

function readStatement(reader: TokenReader, model: JourneyModel): void {
  switch (reader.kind) {
    case token.NEWLINE:
      reader.take();
      break;
    case token.title:
      model.title = reader.take().slice('title '.length) || model.title;
      break;
    case token.section:
      model.section = reader.take().slice('section '.length);
      break;
    case token.taskName:
      // The data begin with a colon.
      addTask(model, reader.take(), reader.expect(token.taskData).slice(1));
      break;
    default:
      reader.fail(statementNames);
  }
}
