import { decodeEntities } from '../../engine/entities';
import { makeParseError, mapOffsetBack, type EditLayer } from '../../engine/positions';
import { controlCharPattern } from '../../engine/svg-text';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexSankey } from './lexer';
import { findOrCreateNode, newSankeyModel, type SankeyModel } from './model';
import { prepareSankeyText } from './preparation';
import { token, tokenNames } from './tokens';

/** A number as people write it in quotes: "1,250,000". */
const groupedDigits = /^\s*[-+]?\d{1,3}(?:,\d{3})+(?!\d)/;

const language: TokenLanguage = {
  type: 'sankey',
  names: tokenNames,
  /** Where the lexer got stuck, messages tell what it read last. */
  foundName: ({ types }, index) =>
    tokenNames[types[index] === token.STUCK ? (types[index - 1] ?? 0) : (types[index] ?? 0)] ?? '',
};

export function parseSankey(text: string, title: string | undefined): SankeyModel {
  const model = newSankeyModel();
  model.title = title;
  const layers: EditLayer[] = [];
  const prepared = prepareSankeyText(text, layers);
  const tokens = lexSankey(prepared);
  const reader = new TokenReader(tokens, language, text, (index) => {
    const start = tokens.starts[index] ?? prepared.length;
    return start < prepared.length
      ? mapOffsetBack(layers, start)
      : mapOffsetBack(layers, prepared.length - 1) + 1;
  });
  reader.expect(token.SANKEY);
  reader.expect(token.NEWLINE);
  do readRow(reader, model, text);
  while (reader.accept(token.NEWLINE));
  reader.accept(token.EOF);
  if (reader.kind !== token.$end) reader.fail(['NEWLINE', 'EOF']);
  return model;
}

function readRow(reader: TokenReader, model: SankeyModel, text: string): void {
  const fail = (place: number, message: string) => makeParseError('sankey', text, place, message);
  const readName = () => {
    const { place } = reader;
    const name = readField(reader).trim().replaceAll('""', '"');
    if (controlCharPattern.test(decodeEntities(name))) {
      throw fail(place, 'Invalid XML character in node name');
    }
    reader.expect(token.COMMA, ['NEWLINE', 'EOF']);
    return name;
  };
  const source = readName();
  const target = readName();
  const { place } = reader;
  const value = Number.parseFloat(
    readField(reader).replace(groupedDigits, (digits) => digits.replaceAll(',', '')),
  );
  if (!Number.isFinite(value)) throw fail(place, 'Expecting a number');
  model.links.push({
    source: findOrCreateNode(model, source),
    target: findOrCreateNode(model, target),
    value,
  });
}

function readField(reader: TokenReader): string {
  if (reader.kind === token.NON_ESCAPED_TEXT) return reader.take();
  reader.expect(token.DQUOTE, ['NON_ESCAPED_TEXT']);
  const text = reader.expect(token.ESCAPED_TEXT);
  reader.expect(token.DQUOTE);
  return text;
}
