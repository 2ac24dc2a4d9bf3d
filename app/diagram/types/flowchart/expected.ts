/** The names that errors list, by what was expected. */
export interface ExpectedNames {
  readonly header: readonly string[];
  readonly direction: readonly string[];
  readonly headerEnd: readonly string[];
  /** After blanks behind the direction. */
  readonly lineEnd: readonly string[];
  readonly statement: readonly string[];
  readonly statementEnd: readonly string[];
  /** Ids and the names of classes, curves and callbacks. */
  readonly name: readonly string[];
  readonly nodeText: readonly string[];
  /** What follows the closing sign where a text isn't closed as it was opened. */
  readonly moreText: readonly string[];
  readonly link: readonly string[];
  readonly linkText: readonly string[];
  readonly linkTextEnd: readonly string[];
  readonly declaration: readonly string[];
  readonly linkIndex: readonly string[];
  /** After the address of a click. */
  readonly afterUrl: readonly string[];
  readonly afterSubgraph: readonly string[];
  readonly subgraphTitle: readonly string[];
  readonly subgraphTitleEnd: readonly string[];
}

export const flowchartExpected: ExpectedNames = {
  header: ['GRAPH', 'SPACE', 'NEWLINE'],
  direction: ['DIR', 'NODIR'],
  headerEnd: ['SEMI', 'NEWLINE', 'SPACE'],
  lineEnd: ['NEWLINE', 'SPACE'],
  statement: [
    'SEMI',
    'NEWLINE',
    'SPACE',
    'EOF',
    'subgraph',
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
  statementEnd: ['SEMI', 'NEWLINE', 'EOF'],
  name: ['NODE_STRING'],
  nodeText: ['UNICODE_TEXT', 'TEXT', 'TAGSTART', 'TAGEND', 'STR', 'MD_STR'],
  moreText: ['UNICODE_TEXT', 'TEXT', 'TAGSTART'],
  link: ['LINK', 'START_LINK'],
  linkText: ['EDGE_TEXT', 'STR', 'MD_STR'],
  linkTextEnd: ['LINK', 'EDGE_TEXT'],
  declaration: ['NODE_STRING', 'NUM', 'COLON', 'BRKT'],
  linkIndex: ['NUM', 'DEFAULT'],
  afterUrl: ['STR', 'LINK_TARGET'],
  afterSubgraph: ['SPACE', 'SEMI', 'NEWLINE', 'EOF'],
  subgraphTitle: ['NODE_STRING', 'STR', 'MD_STR'],
  subgraphTitleEnd: ['SEMI', 'NEWLINE', 'EOF', 'SQS'],
};
