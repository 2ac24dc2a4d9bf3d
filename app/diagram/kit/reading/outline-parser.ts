import {
  lexOutline,
  outlineToken as token,
  outlineTokenNames,
  type OutlineDialect,
} from './outline-lexer';
import { OutlineShape } from './outline-shape';
import { TokenReader } from './token-reader';

/** What a language makes of an outline, node by node. */
export interface OutlineBuilder {
  getType(open: string, close: string): OutlineShape;
  /** `level` is the node's indentation; `shapeData` stands behind some nodes of a board. */
  addNode(
    level: number,
    id: string,
    label: string,
    shapeType: OutlineShape,
    shapeData?: string,
  ): void;
  /** For the node added last. */
  decorateNode(decoration: { readonly icon: string } | { readonly class: string }): void;
}

const lineEnd = ['SPACELINE', 'NL', 'EOF'];
const nodeStart = ['ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID'];
const lineEndKinds: readonly number[] = [token.SPACELINE, token.NL, token.EOF];

/** Reads an indented outline with one node a line, such as a mind map or a board. */
export function parseOutline(text: string, builder: OutlineBuilder, dialect: OutlineDialect): void {
  const { type } = dialect;
  const header = type.toUpperCase();
  const language = { type, names: outlineTokenNames(header), invalid: token.INVALID };
  const reader = new TokenReader(lexOutline(text, dialect), language, text);

  const isSpaced = reader.kind === token.SPACELINE;
  if (isSpaced) reader.skip(token.SPACELINE, token.NL);
  if (!reader.accept(token.HEADER)) reader.fail(['SPACELINE', ...(isSpaced ? ['NL'] : []), header]);

  const breaks = reader.accept(token.NL) ? ['SPACELINE'] : ['SPACELINE', 'NL'];
  let statementStart = [...breaks, 'SPACELIST', ...nodeStart];
  do {
    readStatement(reader, builder, statementStart, dialect.shapeData ? ['SHAPE_DATA'] : []);
    reader.index++;
    reader.skip(token.NL, token.EOF);
    statementStart = [...lineEnd, 'SPACELIST', ...nodeStart];
  } while (reader.kind !== token['1']);
}

/** Reads a line up to its end, which is left in place. */
function readStatement(
  reader: TokenReader,
  builder: OutlineBuilder,
  expected: readonly string[],
  shapeData: readonly string[],
): void {
  const isIndented = reader.kind === token.SPACELIST;
  const level = isIndented ? reader.take().length : 0;
  switch (reader.kind) {
    case token.NODE_ID:
    case token.NODE_DSTART:
      readNode(reader, builder, level, shapeData);
      break;
    case token.ICON:
    case token.CLASS: {
      const isIcon = reader.kind === token.ICON;
      const text = reader.take();
      checkLineEnd(reader);
      builder.decorateNode(isIcon ? { icon: text } : { class: text });
      break;
    }
    case token.SPACELINE:
      if (!isIndented) reader.index++;
      checkLineEnd(reader);
      break;
    default:
      if (!isIndented) reader.fail(expected);
      checkLineEnd(reader, nodeStart);
  }
}

function readNode(
  reader: TokenReader,
  builder: OutlineBuilder,
  level: number,
  shapeData: readonly string[],
): void {
  const id = reader.kind === token.NODE_ID ? reader.take() : undefined;
  let label = id ?? '';
  let shape: OutlineShape = OutlineShape.DEFAULT;
  const isDelimited = reader.kind === token.NODE_DSTART;
  if (isDelimited) {
    const open = reader.take();
    label = reader.expect(token.NODE_DESCR);
    shape = builder.getType(open, reader.expect(token.NODE_DEND));
  }
  let data: string | undefined;
  if (reader.kind === token.SHAPE_DATA) {
    data = reader.takeRun(new Set([token.SHAPE_DATA]));
    checkLineEnd(reader, shapeData);
  } else {
    checkLineEnd(reader, [...(isDelimited ? [] : ['NODE_DSTART']), ...shapeData]);
  }
  builder.addNode(level, id ?? label, label, shape, data);
}

function checkLineEnd(reader: TokenReader, others: readonly string[] = []): void {
  if (!lineEndKinds.includes(reader.kind)) reader.fail([...lineEnd, ...others]);
}
