import type { GroupEntry } from '../../kit/keeping/group-members';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { TokenReader } from '../../kit/reading/token-reader';
import { lexFlowchart } from '../flowchart/lexer';
import type { LabelText, ShapeDataText } from '../flowchart/records';
import { StatementReader } from '../flowchart/statements';
import { groupTitleTokens } from '../flowchart/token-sets';
import { token } from '../flowchart/tokens';
import { agentflowDialect, commentToken, connectorToken, flowToken, globalToken } from './dialect';
import type { AgentflowModel } from './model';

/** The head of a flow or a connector. */
interface Head {
  readonly id?: LabelText;
  readonly title?: LabelText | undefined;
  readonly shapeData?: ShapeDataText | undefined;
}

interface OpenBlock extends Head {
  readonly isGlobal: boolean;
  readonly entries: GroupEntry[];
}

const titleTokens = new Set([...groupTitleTokens, flowToken, connectorToken, globalToken]);
const passed = [token.SEMI, token.NEWLINE, token.SPACE, token.EOF, commentToken];

/** Reads an agent workflow's text into the model. */
export function parseAgentflow(text: string, model: AgentflowModel): void {
  const lexed = lexFlowchart(text, agentflowDialect);
  const { type, tokenNames } = agentflowDialect;
  const language = { type, names: tokenNames, invalid: token.INVALID };
  const tokens = new TokenReader(lexed, language, text, (index) => placeOf(lexed, index));
  const statements = new StatementReader(tokens, agentflowDialect, model);
  statements.readHeader();

  const open: OpenBlock[] = [];
  for (;;) {
    tokens.skip(...passed);
    if (tokens.kind === token.$end) break;
    const block = open.at(-1);
    if (tokens.accept(flowToken)) {
      open.push({ ...readHead(statements, true), isGlobal: false, entries: [] });
    } else if (tokens.accept(globalToken)) {
      statements.endStatement();
      open.push({ isGlobal: true, entries: [] });
    } else if (tokens.accept(connectorToken)) {
      const { id, title, shapeData } = readHead(statements, false);
      const connector = model.addConnector(id, title);
      if (shapeData) model.addVertex(connector, { shapeData });
      block?.entries.push(connector);
    } else if (block && tokens.accept(token.end)) {
      open.pop();
      const flow = closeBlock(block, model);
      if (flow !== undefined) open.at(-1)?.entries.push(flow);
    } else {
      const entry = statements.readStatement();
      if (entry) block?.entries.push(entry);
    }
  }
  if (open.length > 0) tokens.fail(['end']);
  model.settleFlows();
}

/** Where errors point: at the end of the text to what was written last. */
function placeOf({ types, texts, starts }: TokenArrays, index: number): number {
  const isEnd = types[index] === token.$end || types[index] === token.EOF;
  let last = index - 1;
  while (isEnd && passed.includes(types[last] ?? -1)) last--;
  const place = isEnd ? (starts[last] ?? 0) + (texts[last]?.trimEnd().length ?? 0) : starts[index];
  return place ?? 0;
}

/** "flow id [title]@{ … }" behind its first word; a flow may have no more than that word. */
function readHead(statements: StatementReader, isOptional: boolean): Head {
  const { tokens } = statements;
  const { terminators, expected } = agentflowDialect;
  if (isOptional && terminators.some((kind) => tokens.accept(kind))) return {};
  statements.expect(token.SPACE, expected.afterSubgraph);
  const id = statements.readText(titleTokens, expected.subgraphTitle);
  let title: LabelText | undefined;
  if (tokens.accept(token.SQS)) {
    title = statements.readNodeText();
    tokens.expect(token.SQE, expected.moreText);
  }
  const shapeData = statements.readShapeData();
  if (!terminators.some((kind) => tokens.accept(kind))) tokens.fail(expected.subgraphTitleEnd);
  return { id, title, shapeData };
}

/** Returns the id of a flow, nothing for a global block. */
function closeBlock(block: OpenBlock, model: AgentflowModel): string | undefined {
  const { id, title, shapeData, isGlobal, entries } = block;
  if (isGlobal) {
    model.addGlobal(entries);
    return undefined;
  }
  const flow = model.addSubGraph(id, entries, title);
  if (shapeData) model.addVertex(flow, { shapeData });
  return flow;
}
