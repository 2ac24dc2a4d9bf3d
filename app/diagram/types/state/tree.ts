/** How a state is meant to be drawn, when that is said. */
export type StateType = 'default' | 'fork' | 'join' | 'choice';

interface StateNote {
  readonly text: string;
  readonly isBefore: boolean;
}

/** A state as one statement mentions it. */
export interface StateStatement {
  readonly kind: 'state';
  /** "[*]" for the start or the end of what it stands in. */
  readonly id: string;
  readonly type: StateType;
  readonly descriptions: readonly string[];
  /** The statements inside a composite state. */
  readonly body?: readonly StateTreeStatement[];
  readonly note?: StateNote;
  readonly classes: readonly string[];
}

interface TransitionStatement {
  readonly kind: 'transition';
  readonly from: StateStatement;
  readonly to: StateStatement;
  readonly label: string;
}

interface DirectionStatement {
  readonly kind: 'direction';
  readonly direction: string;
}

/** Parts the statements before it from those behind it: both go on at the same time. */
interface DividerStatement {
  readonly kind: 'divider';
}

export type StateTreeStatement =
  | StateStatement
  | TransitionStatement
  | DirectionStatement
  | DividerStatement;

/** The direction that counts for a list of statements: the last one. */
export const directionOf = (statements: readonly StateTreeStatement[]): string =>
  statements.findLast((statement) => statement.kind === 'direction')?.direction ?? 'TB';
