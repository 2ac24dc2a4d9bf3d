import { mapOffsetBack, matchEdits } from '../../engine/positions';
import type { GroupEntry } from '../../kit/keeping/group-members';
import { TokenReader } from '../../kit/reading/token-reader';
import { flowchartDialect, subgraphToken } from './dialect';
import { lexFlowchart } from './lexer';
import type { FlowchartModel } from './model';
import type { LabelText } from './records';
import { StatementReader } from './statements';
import { groupTitleTokens } from './token-sets';
import { token } from './tokens';

interface OpenSubgraph {
  readonly id?: LabelText;
  readonly title?: LabelText;
  readonly entries: GroupEntry[];
}

const titleTokens = new Set([...groupTitleTokens, subgraphToken]);

/** Blanks and empty lines behind the data of a shape: they would end its statement too early or too late. */
const blanksAfterBrace = /\}\s*\n/g;

/** Reads a flowchart's text into the model. */
export function parseFlowchart(text: string, model: FlowchartModel): void {
  const lexed = text.replace(blanksAfterBrace, '}\n');
  const tokens = lexFlowchart(lexed);
  const placeOf = (index: number) => {
    const place = tokens.starts[index] ?? lexed.length;
    return mapOffsetBack([matchEdits(text, blanksAfterBrace, 2)], place);
  };
  const { type, tokenNames } = flowchartDialect;
  const language = { type, names: tokenNames, invalid: token.INVALID };
  const reader = new TokenReader(tokens, language, text, placeOf);
  const statements = new StatementReader(reader, flowchartDialect, model);
  statements.readHeader();
  readBody(statements, model);
}

function readBody(statements: StatementReader, model: FlowchartModel): void {
  const { tokens } = statements;
  const open: OpenSubgraph[] = [];
  while (tokens.kind !== token.$end) {
    tokens.skip(token.SEMI, token.NEWLINE, token.SPACE, token.EOF);
    const group = open.at(-1);
    if (tokens.kind === subgraphToken) {
      open.push(readSubgraphHeader(statements));
    } else if (tokens.kind === token.end && group) {
      tokens.take();
      open.pop();
      const id = model.addSubGraph(group.id, group.entries, group.title);
      open.at(-1)?.entries.push(id);
    } else if (tokens.kind !== token.$end) {
      const entry = statements.readStatement();
      if (entry) group?.entries.push(entry);
    }
  }
  if (open.length > 0) tokens.fail(['end']);
}

function readSubgraphHeader(statements: StatementReader): OpenSubgraph {
  const { tokens } = statements;
  const { terminators: ends, expected } = flowchartDialect;
  tokens.take();
  if (ends.some((kind) => tokens.accept(kind))) return { entries: [] };
  statements.expect(token.SPACE, expected.afterSubgraph);
  const id = statements.readText(titleTokens, expected.subgraphTitle);
  let title = id;
  if (tokens.accept(token.SQS)) {
    title = statements.readNodeText();
    tokens.expect(token.SQE, expected.moreText);
  }
  if (!ends.some((kind) => tokens.accept(kind))) tokens.fail(expected.subgraphTitleEnd);
  return { id, title, entries: [] };
}
