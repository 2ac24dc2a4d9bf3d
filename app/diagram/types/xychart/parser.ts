import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexXyChart } from './lexer';
import {
  addPlot,
  newXyChartModel,
  setXAxisBand,
  setXAxisRange,
  setYAxisRange,
  type PlotItem,
  type XyChartModel,
} from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = { type: 'xychart', names: tokenNames, invalid: token.INVALID };

/** What may begin a statement, as errors list it. */
const statementNames = [
  'title',
  'X_AXIS',
  'Y_AXIS',
  'LINE',
  'BAR',
  'acc_title',
  'acc_descr',
  'acc_descr_multiline_value',
];

const separators = [token.NEWLINE, token.SEMI, token.EOF];

/** What texts without quotes are made of. */
const textKinds: ReadonlySet<number> = new Set([
  token.ALPHA,
  token.NUM,
  token.AMP,
  token.PLUS,
  token.EQUALS,
  token.MULT,
  token.DOT,
  token.BRKT,
  token.MINUS,
  token.UNDERSCORE,
]);

export function parseXyChart(text: string, title: string | undefined): XyChartModel {
  const model = newXyChartModel();
  model.title = title;
  const reader = new TokenReader(lexXyChart(text), language, text);
  reader.skip(...separators);
  while (reader.accept(token.XYCHART)) {
    if (reader.kind === token.CHART_ORIENTATION) {
      model.orientation = reader.take() === 'horizontal' ? 'horizontal' : 'vertical';
    }
    reader.skip(...separators);
  }
  while (reader.kind !== token.$end) {
    readStatement(reader, model);
    reader.skip(...separators);
  }
  return model;
}

function readStatement(reader: TokenReader, model: XyChartModel): void {
  if (readAccStatement(reader, model, token.acc_title)) return;
  if (reader.accept(token.title)) model.title = readText(reader).trim();
  else if (reader.accept(token.X_AXIS)) readXAxis(reader, model);
  else if (reader.accept(token.Y_AXIS)) readYAxis(reader, model);
  else if (reader.accept(token.LINE)) readPlot(reader, model, 'line');
  else if (reader.accept(token.BAR)) readPlot(reader, model, 'bar');
  else reader.fail(statementNames);
}

const beginsText = ({ kind }: TokenReader) => kind === token.STR || textKinds.has(kind);

/** Blanks are no tokens: what isn't quoted loses them. */
function readText(reader: TokenReader): string {
  if (!beginsText(reader)) reader.fail(['STR', 'ALPHA', 'NUM']);
  return reader.kind === token.STR ? reader.take() : reader.takeRun(textKinds);
}

function readXAxis(reader: TokenReader, model: XyChartModel): void {
  const title = beginsText(reader) ? readText(reader) : '';
  if (reader.accept(token.SQUARE_BRACES_START)) {
    const categories = reader.readList(token.COMMA, () => readText(reader));
    reader.expect(token.SQUARE_BRACES_END);
    setXAxisBand(model, categories);
  } else if (hasRange(reader, title)) setXAxisRange(model, ...readRange(reader));
  model.xAxis = { ...model.xAxis, title: title.trim() };
}

function readYAxis(reader: TokenReader, model: XyChartModel): void {
  const title = beginsText(reader) ? readText(reader) : '';
  if (hasRange(reader, title)) setYAxisRange(model, ...readRange(reader));
  model.yAxis = { ...model.yAxis, title: title.trim() };
}

/** An axis without a title needs a range. */
const hasRange = ({ kind }: TokenReader, title: string) =>
  title === '' || kind === token.NUMBER_WITH_DECIMAL;

function readRange(reader: TokenReader): [min: number, max: number] {
  const min = Number(reader.expect(token.NUMBER_WITH_DECIMAL));
  reader.expect(token.ARROW_DELIMITER);
  return [min, Number(reader.expect(token.NUMBER_WITH_DECIMAL))];
}

function readPlot(reader: TokenReader, model: XyChartModel, type: 'line' | 'bar'): void {
  const title = reader.kind === token.SQUARE_BRACES_START ? '' : readText(reader);
  reader.expect(token.SQUARE_BRACES_START);
  const items = reader.readList(token.COMMA, (): PlotItem => {
    const value = Number(reader.expect(token.NUMBER_WITH_DECIMAL));
    return { value, label: reader.kind === token.STR ? reader.take() : '' };
  });
  reader.expect(token.SQUARE_BRACES_END);
  addPlot(model, type, title, items);
}
