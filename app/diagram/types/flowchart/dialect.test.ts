import { expect, it } from 'vitest';

import { TokenReader } from '../../kit/reading/token-reader';
import { flowchartDialect, type FlowDialect } from './dialect';
import { lexFlowchart } from './lexer';
import { FlowchartModel } from './model';
import { StatementReader } from './statements';
import { sharedTokenNames, token } from './tokens';

const comment = sharedTokenNames.length;
const arrow = /--+>\s*/y;

/** A language with comments, one kind of link and a header of its own. */
const dialect: FlowDialect = {
  type: 'notes',
  tokenNames: [...sharedTokenNames, 'COMMENT'],
  words: new Map([['notes', [{ kind: token.GRAPH, mode: 'header' }]]]),
  linkHeads: '',
  linkForms: [{ pattern: arrow }, { pattern: /--\s*/y, text: { closing: arrow, stroke: '--' } }],
  comment,
  terminators: [comment, token.NEWLINE, token.EOF],
  expected: { ...flowchartDialect.expected, statementEnd: ['COMMENT', 'NEWLINE', 'EOF'] },
};

function read(text: string): FlowchartModel {
  const tokens = lexFlowchart(text, dialect);
  const language = { type: dialect.type, names: dialect.tokenNames, invalid: token.INVALID };
  const reader = new TokenReader(tokens, language, text);
  const model = new FlowchartModel();
  const statements = new StatementReader(reader, dialect, model);
  statements.readHeader();
  while (reader.kind !== token.$end) {
    reader.skip(token.NEWLINE, token.SPACE, token.EOF, comment);
    if (reader.kind !== token.$end) statements.readStatement();
  }
  return model;
}

it('lets another language keep its comments and its own words and links', () => {
  const model = read(
    '%% first\nnotes LR %% direction TB\nA[one %% inside\ntwo] --> graph %% end\nx(-5% %% less\n-) -- a=b --> end\n%% last\n',
  );
  expect(model.direction).toBe('LR');
  expect([...model.nodes.keys()]).toEqual(['A', 'graph', 'x', 'end']);
  expect([model.nodes.get('A')?.text, model.nodes.get('x')?.text]).toEqual(['one \ntwo', '5%']);
  expect(model.edges.map(({ text }) => text)).toEqual(['', 'a=b']);

  expect(() => read('notes\nA ==> B')).toThrow('Lexical error on line 2.');
  expect(() => read('notes\nA[5%]')).toThrow('Lexical error on line 2.');
  expect(() => read('notes\nA B')).toThrow("Expecting 'COMMENT', 'NEWLINE', 'EOF', got");
});
