import type { DocumentTexts } from '../../kit/reading/document-texts';

export type EmKind = 'ui' | 'processor' | 'readmodel' | 'command' | 'event';

/** A row of boxes that belong together. Lanes are drawn in the order of their indexes. */
export interface EmLane {
  readonly index: number;
  readonly label: string;
}

/** A frame of the story. */
export interface EmBox {
  /** As it is written: "01". */
  readonly id: string;
  readonly kind: EmKind;
  readonly name: string;
  /** Nothing that came before leads to it. */
  readonly isReset: boolean;
  readonly lane: EmLane;
  readonly data: string;
}

export interface EmRelation {
  readonly source: EmBox;
  readonly target: EmBox;
}

interface EmNote {
  readonly frame: string;
  readonly text: string;
}

export interface EmSpecification {
  readonly frame: string;
  readonly given: readonly string[];
  readonly when: readonly string[];
  readonly outcome: readonly string[];
}

export interface EventModelDiagram extends DocumentTexts {
  readonly boxes: readonly EmBox[];
  readonly lanes: readonly EmLane[];
  readonly relations: readonly EmRelation[];
  readonly notes: readonly EmNote[];
  readonly specifications: readonly EmSpecification[];
}
