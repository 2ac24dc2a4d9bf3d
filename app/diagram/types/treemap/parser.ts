import { kindsOf, readDocumentText } from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { treemapTokens } from './lexer';
import {
  defineClass,
  newTreemapModel,
  treemapRows,
  type TreemapModel,
  type TreemapNode,
} from './model';

const kindOf = kindsOf(treemapTokens);

export function parseTreemap(text: string, title: string | undefined): TreemapModel {
  const model = newTreemapModel();
  const addRow = treemapRows(model);
  const tokens = tokenizeByTable(text, treemapTokens, 'treemap');
  const cursor = new TokenCursor(tokens, treemapTokens, 'treemap');
  cursor.expect(kindOf('TREEMAP_KEYWORD'));
  while (cursor.kind >= 0) {
    if (readDocumentText(cursor, model)) continue;
    if (!['INDENTATION', 'STRING2', 'CLASS_DEF'].includes(cursor.name ?? '')) {
      cursor.fail('a node, a class definition, or a title');
    }
    const level = takeBlanks(cursor);
    if (cursor.name === 'CLASS_DEF') readClass(cursor, model);
    else addRow(level, readNode(cursor));
  }
  model.title ||= title;
  return model;
}

/** How many blanks stand here. */
const takeBlanks = (cursor: TokenCursor) =>
  cursor.name === 'INDENTATION' ? cursor.take().length : 0;

function readClass(cursor: TokenCursor, model: TreemapModel): void {
  const [, name = '', styleText = ''] =
    /^classDef\s+(\S+?)(?:\s+([^;]*))?;?$/.exec(cursor.take()) ?? [];
  defineClass(model, name, styleText);
}

function readNode(cursor: TokenCursor): TreemapNode {
  const name = cursor.expect(kindOf('STRING2')).slice(1, -1);
  const value = readValue(cursor);
  const isClassed = cursor.accept(kindOf('STYLE_SEPARATOR'));
  const classSelector = isClassed ? cursor.expect(kindOf('ID2')) : undefined;
  return value === undefined
    ? { name, classSelector, children: [] }
    : { name, classSelector, value };
}

/** The value behind a name, if there is one. Blanks without a value belong to the next row. */
function readValue(cursor: TokenCursor): number | undefined {
  const start = cursor.i;
  takeBlanks(cursor);
  if (!cursor.accept(kindOf('SEPARATOR')) && !cursor.accept(kindOf('COMMA'))) {
    cursor.i = start;
    return undefined;
  }
  takeBlanks(cursor);
  return Number.parseFloat(cursor.expect(kindOf('NUMBER2')).replaceAll(',', ''));
}
