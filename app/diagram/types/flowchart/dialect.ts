import type { AccMode } from '../../kit/reading/acc-statements';
import type { CallbackMode } from '../../kit/reading/callback-modes';
import type { ShapeDataMode } from '../../kit/reading/shape-data-modes';
import { flowchartExpected, type ExpectedNames } from './expected';
import { sharedTokenNames, token } from './tokens';

/** Which rules the lexer follows; each opening sign or word has its own, and ends with its closing one. */
export type FlowMode =
  | 'main'
  | 'header'
  | 'nodeText'
  | 'ellipseText'
  | 'trapezoidText'
  | 'linkText'
  | 'string'
  | 'markdownString'
  | 'clickTarget'
  | AccMode
  | CallbackMode
  | ShapeDataMode;

/** What a word means that stands by itself. All patterns here are sticky. */
export interface WordRule {
  /** The token that it becomes; none for words that only open a mode. */
  readonly kind?: number;
  /** What must follow the word; it belongs to the token. */
  readonly rest?: RegExp;
  readonly mode?: FlowMode;
}

/** A way to write links. The pattern begins at the first stroke and takes the whitespace behind the link. */
export interface LinkForm {
  readonly pattern: RegExp;
  /** Only the first half of a link, around a text. */
  readonly text?: LinkText;
  /** It takes no head in front, and is also a link inside the text of nodes. */
  readonly bare?: boolean;
}

/** How the text between the two halves of a link ends. */
export interface LinkText {
  /** The second half, from its first stroke on. */
  readonly closing: RegExp;
  /** The text can't hold this. */
  readonly stroke: string;
  /** What the second half may have before its stroke. */
  readonly lead?: string;
}

/** What sets a language of nodes and links apart from the others that are read by the same lexer and statements. */
export interface FlowDialect {
  /** The diagram type that errors name. */
  readonly type: string;
  /** The shared names and the dialect's own after them. */
  readonly tokenNames: readonly string[];
  /** The words of headers and blocks. */
  readonly words: ReadonlyMap<string, readonly WordRule[]>;
  /** The heads that a link may begin with. */
  readonly linkHeads: string;
  /** Tried in this order. */
  readonly linkForms: readonly LinkForm[];
  /** The token of a "%%" comment, for languages that get to see them. */
  readonly comment?: number;
  /** The tokens that end a statement. */
  readonly terminators: readonly number[];
  readonly expected: ExpectedNames;
}

/** The flowchart's own tokens. */
export const subgraphToken = sharedTokenNames.length;

const solidLink = /--+[-xo>]\s*/y;
const thickLink = /==+[=xo>]\s*/y;
const dottedLink = /-?\.+-[xo>]?\s*/y;

export const flowchartDialect: FlowDialect = {
  type: 'flowchart',
  tokenNames: [...sharedTokenNames, 'subgraph'],
  words: new Map<string, readonly WordRule[]>([
    ['graph', [{ kind: token.GRAPH, mode: 'header' }]],
    ['flowchart', [{ kind: token.GRAPH, rest: /(?:-elk\b)?/y, mode: 'header' }]],
    ['swimlane', [{ kind: token.GRAPH, rest: /-beta\b/y, mode: 'header' }]],
    ['subgraph', [{ kind: subgraphToken }]],
    ['end', [{ kind: token.end, rest: /\s*/y }]],
  ]),
  linkHeads: 'xo<',
  linkForms: [
    { pattern: solidLink },
    { pattern: /--\s*/y, text: { closing: solidLink, stroke: '--' } },
    { pattern: dottedLink },
    { pattern: /-\.\s*/y, text: { closing: dottedLink, stroke: '.', lead: '-' } },
    { pattern: thickLink },
    { pattern: /==\s*/y, text: { closing: thickLink, stroke: '=' } },
    { pattern: /~~~+\s*/y, bare: true },
  ],
  terminators: [token.SEMI, token.NEWLINE, token.EOF],
  expected: flowchartExpected,
};
