import { expect, it } from 'vitest';

import type { OutlineDialect } from './outline-lexer';
import { parseOutline } from './outline-parser';
import { outlineShape } from './outline-shape';

/** What the builder is told, one line a call. */
function outline(text: string, dialect: OutlineDialect = { type: 'mindmap' }): string[] {
  const calls: string[] = [];
  const builder = {
    getType: outlineShape,
    addNode: (...node: readonly unknown[]) => calls.push(node.join('|')),
    decorateNode: (decoration: object) => calls.push(JSON.stringify(decoration)),
  };
  parseOutline(text, builder, dialect);
  return calls;
}

it.each([
  ['mindmap\n  root((Center))\n    A\n    B[Box]', ['2|root|Center|3|', '4|A|A|0|', '4|B|Box|2|']],
  [
    'mindmap\n(Only text)\nx)cloud(\nx))bang((\nx{{h}}',
    ['0|Only text|Only text|1|', '0|x|cloud|4|', '0|x|bang|5|', '0|x|h|6|'],
  ],
  ['mindmap\nA["a (b) c"]\nB["`**b**`"]\nC(-"d"-)', ['0|A|a (b) c|2|', '0|B|**b**|2|', '0|C|d|0|']],
  ['mindmap\nx(-text-)', ['0|x|text-|0|']],
  [
    'mindmap\nA\n  ::icon(fa fa-book)\n:::urgent large\n\n\n B',
    ['0|A|A|0|', '{"icon":"fa fa-book"}', '{"class":"urgent large"}', '1|B|B|0|'],
  ],
  ['mindmap\n%% note\n  root', ['2|root|root|0|']],
])('reads %j', (text, calls) => {
  expect(outline(text)).toEqual(calls);
});

it('reads the data behind the nodes of a board', () => {
  const source = 'kanban\ntask@{ priority: \'High\' }\nt[T]@{ label: "a\n   b}" }';
  expect(outline(source, { type: 'kanban', shapeData: true })).toEqual([
    "0|task|task|0| priority: 'High' ",
    '0|t|T|2| label: "a<br/>b}" ',
  ]);
});

it.each([
  [
    'mindmap',
    "'SPACELINE', 'NL', 'SPACELIST', 'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID', got 'EOF'",
  ],
  ['mindmap\n', "'SPACELINE', 'SPACELIST', 'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID', got 'EOF'"],
  ['mindmap\n\n  root', "'SPACELINE', 'NL', 'EOF', got 'SPACELIST'"],
  [' mindmap\n  root', "'SPACELINE', 'MINDMAP', got 'SPACELIST'"],
  ['mindmap\nmindmap x', "got 'MINDMAP'"],
  ['mindmap\nA[open', "'NODE_DEND', got '1'"],
  ['mindmap\nA[]', "'NODE_DESCR', got 'NODE_DEND'"],
  ['mindmap\nA[text "quoted"]', "'NODE_DEND', got 'NODE_DESCR'"],
  ['mindmap\nA\n{', 'Lexical error on line 3'],
])('refuses %j', (text, message) => {
  expect(() => outline(text)).toThrow(message);
});
