import type { Span } from './tokens';

/** A text of the drawing; Markdown when it was written in backquotes. */
export interface SourceLabel {
  readonly text: string;
  readonly type: 'text' | 'markdown';
}

export interface MetadataPair {
  readonly key: string;
  readonly value: string | boolean;
  readonly keySpan: Span;
}

/** A name where a statement uses it. */
export interface NamedPlace {
  readonly id: string;
  readonly span: Span;
}

/** The name and label of something that a statement declares or mentions. */
export interface NodeHead extends NamedPlace {
  readonly label: SourceLabel;
  /** The id was made from the label. */
  readonly generated: boolean;
}

export interface NodeReference extends NodeHead {
  readonly shape?: 'ellipse' | 'rect' | undefined;
  readonly metadata: readonly MetadataPair[];
  readonly stereotype?: string | undefined;
  readonly classes: readonly string[];
  /** It says more than which node is meant, and so declares one. */
  readonly isExplicit: boolean;
}

export interface ElementStatement extends NodeReference {
  readonly kind: 'actor' | 'usecase';
  readonly parent?: BoundaryStatement | undefined;
}

export interface BoundaryStatement extends NodeHead {
  readonly classes: readonly string[];
}

interface JsonStatement extends NamedPlace {
  readonly classes: readonly string[];
  /** The object as it is written. */
  readonly literal: Span;
}

export interface RelationshipEnd extends NodeHead {
  /** The statement declares the node. */
  readonly declares: boolean;
  readonly classed: boolean;
}

export type RelationshipType = 'association' | 'generalization' | 'include' | 'extend';

/** The marker of an association, by its number in `arrowType`. */
export const arrowTypes = {
  point: 0,
  pointBack: 1,
  none: 2,
  circle: 3,
  cross: 4,
  circleBack: 5,
  crossBack: 6,
} as const;
export type ArrowType = (typeof arrowTypes)[keyof typeof arrowTypes];

export interface RelationshipStatement {
  readonly source: RelationshipEnd;
  readonly target: RelationshipEnd;
  readonly span: Span;
  /** The name that the author gave it. */
  readonly name?: NamedPlace | undefined;
  readonly type: RelationshipType;
  readonly arrowType: ArrowType;
  readonly label?: SourceLabel | undefined;
  readonly minlen: number;
}

/** What the statements of a diagram say, before it is known whether they agree. */
export interface UseCaseSyntax {
  readonly elements: ElementStatement[];
  readonly boundaries: BoundaryStatement[];
  readonly jsons: JsonStatement[];
  readonly relationships: RelationshipStatement[];
  readonly notes: { readonly target: NamedPlace; readonly label: SourceLabel }[];
  readonly metadata: { readonly target: NamedPlace; readonly pairs: readonly MetadataPair[] }[];
  readonly classes: {
    readonly targets: readonly NamedPlace[];
    readonly names: readonly string[];
  }[];
  readonly styles: { readonly target: NamedPlace; readonly styles: readonly string[] }[];
  readonly classDefs: { readonly names: readonly string[]; readonly styles: readonly string[] }[];
  direction?: string;
  accTitle: string;
  accDescription: string;
}
