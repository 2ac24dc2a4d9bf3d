import type { RoutePoint } from './route-points';

/** What the layouts read and write. Lengths are px, places are centres, x grows right and y down. */

export type Direction = 'TB' | 'BT' | 'LR' | 'RL';

export const normalizeDirection = (text: string | undefined): Direction =>
  text === 'BT' || text === 'LR' || text === 'RL' ? text : 'TB';

export const isHorizontalDir = (direction: string | undefined): boolean =>
  direction === 'LR' || direction === 'RL';

/** A rectangle by its centre and size. */
export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The points of an edge. */
export type Route = RoutePoint[];

/** What a node of the layered layout is; types make real nodes and ports, the layout the dummies. */
export const NodeKind = { real: 0, dummy: 1, label: 2, topPort: 3, bottomPort: 4 } as const;
export type NodeKind = (typeof NodeKind)[keyof typeof NodeKind];

export interface LayoutNode extends Box {
  kind: NodeKind;
  /** -1 keeps the node at the left end of its rank, 1 at the right end. */
  pin: -1 | 0 | 1;
  /** A port's wanted place along its rank, smaller is further left; NaN for none. */
  hint: number;
  /** The wanted place in the first order of the rank; NaN for none. */
  key: number;
  /** The width over which ends of edges may spread; 0 lets them meet in the middle. */
  span: number;
  /** Written by the layout, like `x` and `y`. */
  rank: number;
}

export interface LayoutEdge {
  tail: number;
  head: number;
  /** The wanted distance in ranks. */
  minlen: number;
  /** A width of 0 means that the edge has no label. */
  labelW: number;
  labelH: number;
  /** How far the ends lie from the middle of their nodes; the layout may spread them. */
  tailDx: number;
  headDx: number;
  /** The end keeps its place. */
  tailFixed: boolean;
  headFixed: boolean;
  /** Written by the layout: the edge runs against the flow. */
  reversed: boolean;
  /** Written by the layout: x, y, x, y, … from tail to head. */
  points: number[];
  labelX: number;
  labelY: number;
}

export interface LayoutOptions {
  /** Clearance between two nodes of one rank. */
  readonly nodeSep: number;
  /** Clearance between edges that pass a rank. */
  readonly edgeSep: number;
  readonly rankSep: number;
  /** Gap between the ports on a group's border and the next rank. */
  readonly portSep: number;
  /** Room kept between an edge label and the arrowhead that it faces. */
  readonly headRoom?: number;
  /** Edges are drawn as steps: their horizontal runs go on tracks of their own. */
  readonly tracks?: boolean;
  /** Edges are drawn as straight lines. */
  readonly straight?: boolean;
  /** Parallel edges are not spread where no node stands between them. */
  readonly apart?: boolean;
  /** Stop after ordering and return the numbers of crossings. */
  readonly orderOnly?: boolean;
  readonly groups?: LayoutGroups;
}

/** Keeps the members of each group together in every rank. */
export interface LayoutGroups {
  /** The group of every node; -1 for none. */
  readonly of: readonly number[];
  /** The group around every group; -1 for none. */
  readonly parent: readonly number[];
}

export interface LayoutSize {
  readonly width: number;
  readonly height: number;
}

export const newLayoutNode = (
  w: number,
  h: number,
  kind: NodeKind = NodeKind.real,
): LayoutNode => ({ w, h, kind, pin: 0, hint: NaN, key: NaN, span: 0, x: 0, y: 0, rank: 0 });

export const newLayoutEdge = (
  tail: number,
  head: number,
  minlen = 1,
  labelW = 0,
  labelH = 0,
): LayoutEdge => ({
  tail,
  head,
  minlen,
  labelW,
  labelH,
  tailDx: 0,
  headDx: 0,
  tailFixed: false,
  headFixed: false,
  reversed: false,
  points: [],
  labelX: 0,
  labelY: 0,
});

/** A node that may be a group of others. The layout gives groups their size, and all their places. */
export interface CompoundNode extends Box {
  /** The index of the group around it; -1 for none. */
  parent: number;
  isGroup: boolean;
  /** A group's own direction. */
  dir?: Direction | undefined;
  /** Space between a group's border and its content. */
  padX: number;
  padTop: number;
  padBottom: number;
  /** The least width of a group. */
  minW: number;
  /** The order in which nodes were declared. */
  seq: number;
  span: number;
}

export interface CompoundEdge {
  src: number;
  dst: number;
  minlen: number;
  labelW: number;
  labelH: number;
  /** Written by the layout, like the label's place; empty for an edge from a node to itself. */
  route: Route;
  labelX: number;
  labelY: number;
}

export const newCompoundNode = (w: number, h: number, parent = -1): CompoundNode => ({
  w,
  h,
  parent,
  isGroup: false,
  padX: 0,
  padTop: 0,
  padBottom: 0,
  minW: 0,
  seq: 0,
  span: 0,
  x: 0,
  y: 0,
});

export const newCompoundEdge = (
  src: number,
  dst: number,
  minlen = 1,
  labelW = 0,
  labelH = 0,
): CompoundEdge => ({ src, dst, minlen, labelW, labelH, route: [], labelX: 0, labelY: 0 });

/** A drawn edge, and where and in which direction its markers stand. */
export interface MarkedPath {
  /** SVG path data of absolute commands. */
  readonly d: string;
  /** The tip of the start marker, and the direction in which it points out of the path. */
  readonly sx: number;
  readonly sy: number;
  readonly sdx: number;
  readonly sdy: number;
  /** The same for the end. */
  readonly ex: number;
  readonly ey: number;
  readonly edx: number;
  readonly edy: number;
}

export interface EdgePath extends MarkedPath {
  /** The path data as numbers: for each command its character code, how many values follow, the values. */
  readonly tokens: readonly number[];
}
