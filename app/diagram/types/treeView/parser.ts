import { kindsOf, readDocumentText } from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { treeViewTokens } from './lexer';
import { treeViewNodes, type TreeViewModel, type TreeViewNode } from './model';

const kindOf = kindsOf(treeViewTokens);

export function parseTreeView(text: string, title: string | undefined): TreeViewModel {
  const model: TreeViewModel = { type: 'treeView', entries: [] };
  const addNode = treeViewNodes(model);
  const tokens = tokenizeByTable(text, treeViewTokens, 'treeView');
  const cursor = new TokenCursor(tokens, treeViewTokens, 'treeView');
  cursor.expect(kindOf('treeView-beta'));
  while (readDocumentText(cursor, model));
  while (cursor.kind >= 0) {
    const level = cursor.name === 'INDENTATION' ? cursor.take().length : 0;
    addNode(level, readNode(cursor));
  }
  model.title ||= title;
  return model;
}

function readNode(cursor: TokenCursor): TreeViewNode {
  const name = readName(cursor);
  const isDirectory = name.endsWith('/');
  const node = {
    name: isDirectory ? name.slice(0, -1) : name,
    nodeType: isDirectory ? ('directory' as const) : ('file' as const),
  };
  return { ...node, ...readAnnotations(cursor) };
}

function readName(cursor: TokenCursor): string {
  if (cursor.name === 'QUOTED_NAME') return cursor.take().slice(1, -1);
  if (cursor.name !== 'BARE_NAME') cursor.fail('a name');
  return cursor.take().trimEnd();
}

/** What stands behind a name, in any order; of several of a kind the last one counts. */
function readAnnotations(cursor: TokenCursor): Omit<TreeViewNode, 'name' | 'nodeType'> {
  let annotations = {};
  for (;;) {
    const text = cursor.text().trim();
    switch (cursor.name ?? '') {
      case 'CLASS_ANNOTATION':
        annotations = { ...annotations, cssClass: text.slice(3).trim() };
        break;
      case 'ICON_ANNOTATION':
        annotations = { ...annotations, icon: text.slice('icon('.length, -1) || 'none' };
        break;
      case 'DESC_ANNOTATION':
        annotations = { ...annotations, description: text.slice(2).trim() || undefined };
        break;
      default:
        return annotations;
    }
    cursor.i++;
  }
}
