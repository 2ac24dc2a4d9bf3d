import { NodeKind } from './records';
import type { LayoutEdge, LayoutNode } from './records';

/**
 * The graph as the steps of the layered layout work on it: every edge is cut into pieces from rank to rank, joined at
 * dummies.
 */
export interface LayerGraph {
  /** The caller's nodes in their order, then the dummies. */
  readonly nodes: readonly LayerNode[];
  /** Each rank's nodes from left to right. */
  readonly ranks: readonly LayerNode[][];
  /** Ranks of ports whose order must not change. */
  readonly fixed: ReadonlySet<LayerNode[]>;
  /** The edges in the caller's order. */
  readonly chains: readonly Chain[];
  /** Edges that would need too many dummies. They are drawn straight. */
  readonly skipped: readonly LayoutEdge[];
}

/** One of the caller's nodes, or a dummy where an edge passes a rank. */
export class LayerNode {
  readonly kind: NodeKind;
  readonly w: number;
  readonly h: number;
  readonly rank: number;
  readonly pin: -1 | 0 | 1;
  readonly hint: number;
  readonly key: number;
  /** The width over which ends of edges may spread; 0 for all but real nodes. */
  readonly span: number;
  /** Where edges arrive from the rank above, and where they leave for the rank below. */
  readonly above = newSide();
  readonly below = newSide();
  /** Its place in its rank, counted from the left; -1 before it has one. */
  place = -1;
  /** While ranks are ordered: where it would like to stand, and how many places of arrival lie left of it. */
  wish = 0;
  arrivalsBefore = 0;
  /** Its centre. */
  x = 0;
  y = 0;

  constructor(
    readonly index: number,
    node: LayoutNode,
    readonly group: number,
    /** False for a dummy on a rank of nothing but plain dummies: edges pass it without a stop. */
    readonly isStation: boolean,
  ) {
    this.kind = node.kind;
    this.w = node.w;
    this.h = node.h;
    this.rank = node.rank;
    this.pin = node.pin;
    this.hint = node.hint;
    this.key = node.key;
    this.span = node.kind === NodeKind.real ? Math.max(0, Math.min(node.span, node.w)) : 0;
  }
}

export interface NodeSide {
  readonly ends: PieceEnd[];
  /** How many of the ends may be moved along the side. */
  movable: number;
  /** The ends by the places where they meet the side, from the left, when crossings are counted and places differ. */
  places: readonly (readonly PieceEnd[])[] | undefined;
}

const newSide = (): NodeSide => ({
  ends: [],
  movable: 0,
  places: undefined,
});

/** Where an end of an edge begins, and what it is to the edge if it may be moved from there. */
export interface EndSetting {
  readonly offset: number;
  readonly role: 'source' | 'target' | undefined;
}

const innerEnd: EndSetting = { offset: 0, role: undefined };

/** One end of a piece of an edge. */
export class PieceEnd {
  /** The other end of the piece. */
  other: PieceEnd = this;
  /** The end at the next station that way. */
  far: PieceEnd = this;
  /** How far it lies from the middle of its node. */
  offset: number;
  /** The number of its place among `side.places`. */
  place = 0;
  readonly role: EndSetting['role'];

  constructor(
    readonly node: LayerNode,
    readonly side: NodeSide,
    /** The number of its piece. */
    readonly piece: number,
    setting = innerEnd,
  ) {
    this.offset = setting.offset;
    this.role = setting.role;
    side.ends.push(this);
    if (this.role) side.movable++;
  }

  get x(): number {
    return this.node.x + this.offset;
  }
}

/** An edge as it runs in the drawing, from its upper node to its lower one. */
export interface Chain {
  readonly edge: LayoutEdge;
  readonly top: PieceEnd;
  readonly bottom: PieceEnd;
  readonly dummies: readonly LayerNode[];
  /** The upper end of every stretch between two stations, from above. */
  readonly stretches: readonly PieceEnd[];
  /** The dummy that keeps the label's place. */
  readonly label: LayerNode | undefined;
}

/** With a label or without. */
export const isDummy = ({ kind }: LayerNode): boolean =>
  kind === NodeKind.dummy || kind === NodeKind.label;
