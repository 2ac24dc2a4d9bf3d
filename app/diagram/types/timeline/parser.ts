import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexTimeline } from './lexer';
import { addEvent, addPeriod, addSection, newTimelineModel, type TimelineModel } from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = {
  type: 'timeline',
  // Errors have always called the end "1".
  names: ['1', ...tokenNames.slice(1)],
};

const headerNames = ['timeline', 'timeline_lr', 'timeline_td'];
const statementNames = [
  'EOF',
  'SPACE',
  'NEWLINE',
  'title',
  'acc_title',
  'acc_descr',
  'acc_descr_multiline_value',
  'section',
  'period',
  'event',
];

export function parseTimeline(text: string, title: string | undefined): TimelineModel {
  const model = newTimelineModel();
  model.title = title;
  const reader = new TokenReader(lexTimeline(text), language, text);
  if (reader.accept(token.timeline_td)) model.direction = 'TD';
  else if (!reader.accept(token.timeline) && !reader.accept(token.timeline_lr)) {
    reader.fail(headerNames);
  }
  while (reader.kind !== token.EOF) {
    if (!readAccStatement(reader, model, token.acc_title)) readStatement(reader, model);
  }
  return model;
}

function readStatement(reader: TokenReader, model: TimelineModel): void {
  const { kind } = reader;
  switch (kind) {
    case token.NEWLINE:
      reader.take();
      break;
    case token.title:
      model.title = reader.take().slice('title '.length) || model.title;
      break;
    case token.section:
      addSection(model, reader.take().slice('section '.length));
      break;
    case token.period:
      addPeriod(model, reader.take());
      break;
    case token.event:
      addEvent(model, reader.take().slice(': '.length));
      break;
    default:
      reader.fail(statementNames);
  }
}
