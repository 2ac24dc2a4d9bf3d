import type { TokenCursor } from '../../../kit/reading/token-cursor';
import { choiceOf, sequenceOf, type Expression } from './expression';

type Wrap = (expression: Expression) => Expression;

/** How a notation writes choices between sequences: 'a b | "c" (d | e)*'. Tokens go by their names. */
export interface ChoiceSyntax {
  /** Between alternatives. */
  readonly bar: string;
  /** May stand between the elements of a sequence. */
  readonly comma?: string;
  /** Opening brackets with the closing ones and what they mean. */
  readonly groups: ReadonlyMap<string, { readonly closing: string; readonly wrap: Wrap }>;
  /** The tokens that an element without brackets may begin with. */
  readonly starts: ReadonlySet<string>;
  /** Passes what may stand before an element, and tells what it does to it. */
  readonly readPrefix?: (cursor: TokenCursor) => Wrap | undefined;
  /** Takes an element without brackets, or fails. */
  readonly readLeaf: (cursor: TokenCursor) => Expression;
  /** Passes what stands behind an element. Where that asks for another element, `goesOn` joins the two. */
  readonly readSuffix?: (
    cursor: TokenCursor,
    element: Expression,
  ) => { readonly element: Expression } | { readonly goesOn: Wrap };
}

interface OpenGroup {
  readonly closing: string;
  readonly wrap: Wrap;
  readonly alternatives: Expression[];
  elements: Expression[];
  /** What waits for the element that comes next. */
  prefix: Wrap | undefined;
  join: Wrap | undefined;
}

const newGroup = (closing: string, wrap: Wrap): OpenGroup => ({
  closing,
  wrap,
  alternatives: [],
  elements: [],
  prefix: undefined,
  join: undefined,
});

/** Reads a choice up to the first token that can't belong to it. Groups may lie in each other as deep as they like. */
export function readChoice(cursor: TokenCursor, syntax: ChoiceSyntax): Expression {
  const groups = [newGroup('', (content) => content)];
  for (;;) {
    const group = groups.at(-1);
    if (!group) return sequenceOf([]);
    if (!group.join) group.prefix = syntax.readPrefix?.(cursor);
    const opening = syntax.groups.get(cursor.name ?? '');
    if (opening) {
      cursor.i++;
      groups.push(newGroup(opening.closing, opening.wrap));
      continue;
    }
    const whole = endElement(cursor, syntax, groups, syntax.readLeaf(cursor));
    if (whole) return whole;
  }
}

/** Adds an element and closes the groups that end behind it. Gives the whole choice when that is at its end. */
function endElement(
  cursor: TokenCursor,
  syntax: ChoiceSyntax,
  groups: OpenGroup[],
  leaf: Expression,
): Expression | undefined {
  let element = leaf;
  for (let group = groups.at(-1); group; group = groups.at(-1)) {
    const joined = group.join?.(element) ?? element;
    const suffixed = syntax.readSuffix?.(cursor, joined) ?? { element: joined };
    if ('goesOn' in suffixed) {
      group.join = suffixed.goesOn;
      return undefined;
    }
    group.join = undefined;
    group.elements.push(group.prefix?.(suffixed.element) ?? suffixed.element);
    if (cursor.name === syntax.bar) {
      cursor.i++;
      group.alternatives.push(sequenceOf(group.elements));
      group.elements = [];
      return undefined;
    }
    if (syntax.comma !== undefined && cursor.name === syntax.comma) {
      cursor.i++;
      return undefined;
    }
    const next = cursor.name ?? '';
    if (syntax.starts.has(next) || syntax.groups.has(next)) return undefined;
    element = group.wrap(choiceOf([...group.alternatives, sequenceOf(group.elements)]));
    groups.pop();
    if (groups.length === 0) return element;
    if (next !== group.closing) cursor.fail(`token of type '${group.closing}'`);
    cursor.i++;
  }
  return undefined;
}
