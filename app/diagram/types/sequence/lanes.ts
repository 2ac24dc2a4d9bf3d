import { activationWidth, type Column } from './columns';

export const halfBar = activationWidth / 2;
/** By how much an activation in another one is moved. */
export const barStep = 4;

/** A column on its way down. */
export interface Lane {
  readonly column: Column;
  readonly x: number;
  /** Where its head begins, and its lifeline. */
  top: number;
  lifeStart: number;
  /** Where it was destroyed. */
  lifeEnd?: number;
  /** Where its open activations began, the innermost last. */
  readonly activations: number[];
}

/** The side of a lifeline, with its open activations and those that are about to begin. */
export function edgeOf({ x, activations }: Lane, side: number, more = 0): number {
  const count = activations.length + more;
  if (count === 0) return x;
  return side < 0 ? x - halfBar : x + halfBar + (count - 1) * barStep;
}
