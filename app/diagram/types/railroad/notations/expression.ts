/** What a grammar rule says, whatever notation it is written in. */
export type Expression =
  | { readonly type: 'terminal'; readonly value: string }
  | { readonly type: 'nonterminal'; readonly name: string }
  | { readonly type: 'special'; readonly text: string }
  | { readonly type: 'optional'; readonly element: Expression }
  | Repetition
  | { readonly type: 'sequence'; readonly elements: readonly Expression[] }
  | { readonly type: 'choice'; readonly alternatives: readonly Expression[] };

export interface Repetition {
  readonly type: 'repetition';
  readonly element: Expression;
  readonly min: number;
  /** Infinity for any number of times. */
  readonly max: number;
}

export const terminal = (value: string): Expression => ({ type: 'terminal', value });
export const nonterminal = (name: string): Expression => ({ type: 'nonterminal', name });
export const special = (text: string): Expression => ({ type: 'special', text });
export const optional = (element: Expression): Expression => ({ type: 'optional', element });

export const repetition = (element: Expression, min: number, max = Infinity): Expression => ({
  type: 'repetition',
  element,
  min,
  max,
});

/** One element alone is no sequence. */
export const sequenceOf = (elements: readonly Expression[]): Expression =>
  (elements.length === 1 && elements[0]) || { type: 'sequence', elements };

/** One alternative alone is no choice. */
export const choiceOf = (alternatives: readonly Expression[]): Expression =>
  (alternatives.length === 1 && alternatives[0]) || { type: 'choice', alternatives };

export function childrenOf(expression: Expression): readonly Expression[] {
  if ('element' in expression) return [expression.element];
  if ('elements' in expression) return expression.elements;
  return 'alternatives' in expression ? expression.alternatives : [];
}
