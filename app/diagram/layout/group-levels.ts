import { repairParents } from './nesting';
import type { CompoundEdge, CompoundNode, Direction, LayoutSize, Route, Side } from './records';

/** The inside of a group, or the whole drawing. Each level is laid out on its own. */
export interface Level {
  /** The group that it fills; none for the whole drawing. */
  readonly group: Item | undefined;
  readonly depth: number;
  readonly direction: Direction;
  /** In the order of their declaration. */
  readonly items: Item[];
  readonly edges: LevelEdge[];
  readonly ports: Port[];
  /** Its left upper corner in the drawing. */
  x: number;
  y: number;
}

export interface Item {
  readonly node: CompoundNode;
  readonly level: Level;
  /** What a group holds. */
  inside?: Level;
  /** The order of its declaration; a group comes with the first of its members. */
  order: number;
}

/** An edge between two items of a level; its own ends may lie deeper in them. */
export interface LevelEdge {
  readonly edge: CompoundEdge;
  readonly tail: Item;
  readonly head: Item;
  /** Where the edge passes the border of an item that isn't its end. */
  readonly tailPort: Port | undefined;
  readonly headPort: Port | undefined;
  /** In the coordinates of the level, like the place of the label. */
  route: Route;
  labelX: number;
  labelY: number;
}

/** The point where an edge crosses the border of a level's group. */
export interface Port {
  readonly edge: CompoundEdge;
  readonly level: Level;
  /** The item of the level from which the edge comes or to which it goes. */
  readonly inner: Item;
  /** The edge's port in that item, when it only passes through. */
  readonly innerPort: Port | undefined;
  readonly isLeaving: boolean;
  side: Side;
  /** The wanted place along the side; NaN for none. */
  hint: number;
  /** Its place in the coordinates of the level, and the piece of the edge inside. */
  x: number;
  y: number;
  route: Route;
}

/** Beyond this number of crossed borders, edges end at the outermost groups that separate their ends. */
const mostHops = 40_000;

export interface Levels {
  /** Each after the one around it. */
  readonly levels: readonly Level[];
  readonly items: readonly Item[];
  /** How many borders the edges cross. */
  readonly hops: number;
}

/** Sorts nodes and edges into levels. Repairs impossible parents on the way. */
export function buildLevels(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  direction: Direction,
): Levels {
  repairParents(nodes);
  const members = new Map<number, number[]>();
  for (const [index, { parent }] of nodes.entries()) {
    const group = members.get(parent);
    if (group) group.push(index);
    else members.set(parent, [index]);
  }
  const root = newLevel(undefined, direction);
  const levels = [root]
}
