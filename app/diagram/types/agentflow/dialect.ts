import type { FlowDialect, WordRule } from '../flowchart/dialect';
import { flowchartExpected } from '../flowchart/expected';
import { sharedTokenNames, token } from '../flowchart/tokens';

/** The language's own tokens. */
export const flowToken = sharedTokenNames.length;
export const connectorToken = flowToken + 1;
export const globalToken = flowToken + 2;
export const commentToken = flowToken + 3;

const solidLink = /--+[>x]\s*/y;
const blanks = /[ \t]*/y;

const ends = ['COMMENT', 'SEMI', 'NEWLINE', 'EOF'];

/** Flowcharts of agents: blocks that are flows, comments anywhere, and links of three kinds. */
export const agentflowDialect: FlowDialect = {
  type: 'agentflow',
  tokenNames: [...sharedTokenNames, 'flow', 'connector', 'global', 'COMMENT'],
  words: new Map<string, readonly WordRule[]>([
    ['agentflow', [{ kind: token.GRAPH, rest: /-beta(?!\w)/y, mode: 'header' }]],
    ['flow', [{ kind: flowToken }]],
    ['connector', [{ kind: connectorToken }]],
    ['global', [{ kind: globalToken, rest: blanks }]],
    ['end', [{ kind: token.end, rest: blanks }]],
  ]),
  linkHeads: '',
  linkForms: [
    { pattern: solidLink },
    { pattern: /--\s*/y, text: { closing: solidLink, stroke: '--' } },
    { pattern: /-\.+-\s*/y },
  ],
  comment: commentToken,
  terminators: [commentToken, token.SEMI, token.NEWLINE, token.EOF],
  expected: {
    ...flowchartExpected,
    header: ['GRAPH', 'SPACE', 'NEWLINE', 'COMMENT'],
    headerEnd: ['COMMENT', 'SEMI', 'NEWLINE', 'SPACE'],
    statement: [
      'COMMENT',
      'SEMI',
      'NEWLINE',
      'SPACE',
      'EOF',
      'flow',
      'global',
      'connector',
      'acc_title',
      'acc_descr',
      'acc_descr_multiline_value',
      'STYLE',
      'LINKSTYLE',
      'CLASSDEF',
      'CLASS',
      'CLICK',
      'NODE_STRING',
    ],
    statementEnd: ends,
    afterSubgraph: ['SPACE', ...ends],
    subgraphTitleEnd: [...ends, 'SHAPE_DATA'],
  },
};
