import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexVenn } from './lexer';
import { addSubset, checkUnion, newVennModel, unquoteName, type VennModel } from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = { type: 'venn', names: tokenNames, invalid: token.INVALID };

const statementNames = ['EOF', 'NEWLINE', 'TITLE', 'SET', 'UNION', 'TEXT', 'INDENT_TEXT', 'STYLE'];

const nameKinds: ReadonlySet<number> = new Set([token.IDENTIFIER, token.STRING]);
const textKinds: ReadonlySet<number> = new Set([token.NUMERIC, ...nameKinds]);

/** What a style's value is made of. */
const valueKinds: ReadonlySet<number> = new Set([
  token.NUMERIC,
  token.IDENTIFIER,
  token.HEXCOLOR,
  token.RGBCOLOR,
  token.RGBACOLOR,
]);
const valueNames = ['NUMERIC', 'IDENTIFIER', 'STRING', 'HEXCOLOR', 'RGBCOLOR', 'RGBACOLOR'];

export function parseVenn(text: string, title: string | undefined): VennModel {
  const model = newVennModel();
  model.title = title;
  const reader = new TokenReader(lexVenn(text), language, text);
  reader.skip(token.NEWLINE);
  reader.expect(token.VENN);
  while (!reader.accept(token.EOF)) readStatement(reader, model);
  return model;
}

function readStatement(reader: TokenReader, model: VennModel): void {
  const { kind } = reader;
  if (!statementNames.includes(tokenNames[kind] ?? '')) reader.fail(statementNames);
  const text = reader.take();
  switch (kind) {
    case token.TITLE:
      model.title = text.slice('title '.length);
      break;
    case token.SET:
      addSubset(model, [readName(reader)], readLabel(reader), readSize(reader));
      break;
    case token.UNION: {
      const names = readNames(reader);
      const label = readLabel(reader);
      const size = readSize(reader);
      checkUnion(model, names);
      addSubset(model, names, label, size);
      break;
    }
    case token.TEXT:
      readTextNode(reader, model, readNames(reader));
      break;
    case token.INDENT_TEXT:
      readTextNode(reader, model, model.subsets.at(-1)?.sets ?? []);
      break;
    case token.STYLE:
      model.styles.push({
        sets: readNames(reader),
        declarations: readDeclarations(reader),
      });
  }
}

const readName = (reader: TokenReader) =>
  unquoteName(reader.expectAny(nameKinds, ['IDENTIFIER', 'STRING']));

const readNames = (reader: TokenReader) => reader.readList(token.COMMA, () => readName(reader));

/** "[label]" or "["label"]". */
const readLabel = (reader: TokenReader) =>
  reader.kind === token.BRACKET_LABEL ? unquoteName(reader.take().slice(1, -1)) : undefined;

const readSize = (reader: TokenReader) =>
  reader.accept(token.COLON) ? Number(reader.expect(token.NUMERIC)) : undefined;

/** A number has no label. */
function readTextNode(reader: TokenReader, model: VennModel, sets: readonly string[]): void {
  const isNumber = reader.kind === token.NUMERIC;
  const id = unquoteName(reader.expectAny(textKinds, ['NUMERIC', 'IDENTIFIER', 'STRING']));
  model.textNodes.push({ sets, id, label: isNumber ? undefined : readLabel(reader) });
}

const readDeclarations = (reader: TokenReader) =>
  reader.readList(token.COMMA, () => {
    const property = reader.expect(token.IDENTIFIER);
    reader.expect(token.COLON);
    return `${property}:${readValue(reader)}`;
  });

/** A value keeps its blanks, each run as one: "2px" is no "2 px". */
function readValue(reader: TokenReader): string {
  if (reader.kind === token.STRING) return unquoteName(reader.take());
  if (!valueKinds.has(reader.kind)) reader.fail(valueNames);
  let value = '';
  let end = reader.place;
  while (valueKinds.has(reader.kind)) {
    if (reader.place > end) value += ' ';
    end = reader.place;
    const part = reader.take();
    value += part;
    end += part.length;
  }
  return value;
}
