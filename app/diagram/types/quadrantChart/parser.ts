import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexQuadrantChart } from './lexer';
import { newQuadrantModel, parsePointStyles, type ChartText, type QuadrantModel } from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = {
  type: 'quadrantChart',
  names: tokenNames,
  invalid: token.INVALID,
};

type Kinds = ReadonlySet<number>;

const textStarts: Kinds = new Set([
  token.STR,
  token.MD_STR,
  token.ALPHA,
  token.NUM,
  token.UNICODE_TEXT,
  token.PUNCTUATION,
  token.AMP,
  token.COMMA,
  token.PLUS,
  token.EQUALS,
  token.MULT,
  token.DOT,
  token.BRKT,
  token.UNDERSCORE,
]);

/** Blanks are tokens, so texts keep them. */
const textKinds: Kinds = new Set(
  [...textStarts, token.SPACE, token.MINUS].filter(
    (kind) => kind !== token.STR && kind !== token.MD_STR,
  ),
);

const classNameKinds: Kinds = new Set([
  token.ALPHA,
  token.NUM,
  token.MINUS,
  token.COMMA,
  token.COLON,
  token.AMP,
  token.BRKT,
  token.MULT,
  token.UNICODE_TEXT,
]);

const styleKinds: Kinds = new Set([
  token.ALPHA,
  token.NUM,
  token.COLON,
  token.SPACE,
  token.BRKT,
  token.MINUS,
]);

/** What errors list for a text, a class name and a style. */
const expectedText = ['STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'];
const expectedClassName = ['ALPHA', 'NUM', 'UNICODE_TEXT'];
const expectedStyle = ['ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS'];
const statementEnds = ['NEWLINE', 'SEMI', 'EOF'];

export function parseQuadrantChart(text: string, title: string | undefined): QuadrantModel {
  const model = newQuadrantModel();
  model.title = title;
  const reader = new TokenReader(lexQuadrantChart(text), language, text);
  reader.skip(token.NEWLINE, token.SEMI, token.EOF, token.SPACE);
  reader.expect(token.QUADRANT);
  while (reader.kind !== token.$end) {
    reader.skip(token.SPACE);
    readStatement(reader, model);
    const isOver =
      reader.accept(token.NEWLINE) || reader.accept(token.SEMI) || reader.accept(token.EOF);
    if (!isOver) reader.fail(statementEnds);
  }
  return model;
}

/** What begins no statement is left to the check of its end. */
function readStatement(reader: TokenReader, model: QuadrantModel): void {
  const { kind } = reader;
  if (readAccStatement(reader, model, token.acc_title)) return;
  if (reader.accept(token.title)) model.title = reader.expect(token.title_value).trim();
  else if (reader.accept(token.CLASSDEF)) readClass(reader, model);
  else if (reader.accept(token['X-AXIS'])) [model.xAxisLeft, model.xAxisRight] = readAxis(reader);
  else if (reader.accept(token['Y-AXIS'])) [model.yAxisBottom, model.yAxisTop] = readAxis(reader);
  else if (kind >= token.QUADRANT_1 && kind <= token.QUADRANT_4) {
    reader.take();
    model.quadrants.set(kind - token.QUADRANT_1 + 1, readText(reader));
  } else if (textStarts.has(kind)) readPoint(reader, model);
}

function readText(reader: TokenReader): ChartText {
  const type = reader.kind === token.MD_STR ? 'markdown' : 'text';
  const start = reader.expectAny(textStarts, expectedText);
  return { text: (start + reader.takeRun(textKinds)).trim(), type };
}

/** The texts at both ends of an axis. An arrow without a second one points there itself. */
function readAxis(reader: TokenReader): [ChartText, ChartText | undefined] {
  const first = readText(reader);
  if (!reader.accept(token['AXIS-TEXT-DELIMITER'])) return [first, undefined];
  if (textStarts.has(reader.kind)) return [first, readText(reader)];
  return [{ ...first, text: `${first.text} ⟶` }, undefined];
}

function readClass(reader: TokenReader, model: QuadrantModel): void {
  reader.expect(token.SPACE);
  const name = reader.expectRun(classNameKinds, expectedClassName);
  reader.expect(token.SPACE);
  model.classes.set(name, parsePointStyles(readStyles(reader)));
}

function readPoint(reader: TokenReader, model: QuadrantModel): void {
  const text = readText(reader);
  const className = reader.kind === token.class_name ? reader.take() : '';
  reader.expect(token.point_start);
  const x = Number(reader.expect(token.point_x));
  const y = Number(reader.expect(token.point_y));
  const styles = styleKinds.has(reader.kind) ? readStyles(reader) : [];
  model.points.push({ text, x, y, className, ...parsePointStyles(styles) });
}

const readStyles = (reader: TokenReader) =>
  reader.readList(token.COMMA, () => reader.expectRun(styleKinds, expectedStyle));
