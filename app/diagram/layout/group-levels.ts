import { repairParents } from './nesting';
import type { CompoundEdge, CompoundNode, Direction, Route } from './records';
import type { Side } from './sides';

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
  readonly index: number;
  readonly level: Level;
  /** What a group holds. */
  inside: Level | undefined;
  /** The order of its declaration; a group comes with the first of its members. */
  order: number;
}

/** An edge between two items of a level; its own ends may lie deeper in them. */
interface LevelEdge {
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
  /** The edge's end outside the group. */
  readonly farEnd: Item;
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
  /** Edges between a group and what lies in it; no level has them. */
  readonly inwardEdges: readonly CompoundEdge[];
}

/** Sorts nodes and edges into levels. Repairs impossible parents on the way. */
export function buildLevels(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  direction: Direction,
): Levels {
  repairParents(nodes);
  const levels = nestedLevels(nodes, direction);
  for (const { group, items } of levels.toReversed()) {
    if (group && items.length > 0) group.order = Math.min(...items.map(({ order }) => order));
    items.sort((one, other) => one.order - other.order || one.index - other.index);
  }

  const items = new Map(levels.flatMap((level) => level.items.map((item) => [item.index, item])));
  const inwardEdges: CompoundEdge[] = [];
  let hops = 0;
  for (const edge of edges) {
    const ends = [items.get(edge.src), items.get(edge.dst)] as const;
    if (!ends[0] || !ends[1] || ends[0] === ends[1]) continue;
    const { tail, head, borders } = separate(ends[0], ends[1]);
    if (tail === head) {
      inwardEdges.push(edge);
      continue;
    }
    if (hops + borders > mostHops) {
      edge.src = tail.index;
      edge.dst = head.index;
    } else {
      hops += borders;
    }
    const source = items.get(edge.src) ?? tail;
    const target = items.get(edge.dst) ?? head;
    const tailPort = addPorts(edge, source, tail, target, true);
    const headPort = addPorts(edge, target, head, source, false);
    const place = { route: [], labelX: 0, labelY: 0 };
    tail.level.edges.push({ edge, tail, head, tailPort, headPort, ...place });
  }
  return { levels, items: [...items.values()], hops, inwardEdges };
}

function nestedLevels(nodes: readonly CompoundNode[], direction: Direction): readonly Level[] {
  const members = new Map<number, number[]>();
  for (const [index, { parent }] of nodes.entries()) {
    const siblings = members.get(parent);
    if (siblings) siblings.push(index);
    else members.set(parent, [index]);
  }
  const levels = [newLevel(undefined, direction)];
  for (const level of levels) {
    for (const index of members.get(level.group?.index ?? -1) ?? []) {
      const node = nodes[index];
      if (!node) continue;
      const item: Item = { node, index, level, inside: undefined, order: node.seq };
      level.items.push(item);
      if (!node.isGroup) continue;
      item.inside = newLevel(item, node.dir ?? level.direction);
      levels.push(item.inside);
    }
  }
  return levels;
}

const newLevel = (group: Item | undefined, direction: Direction): Level => ({
  group,
  depth: group ? group.level.depth + 1 : 0,
  direction,
  items: [],
  edges: [],
  ports: [],
  x: 0,
  y: 0,
});

/** The items of one level that hold the two, and how many borders lie between. */
function separate(one: Item, other: Item) {
  let [tail, head] = [one, other];
  let borders = 0;
  while (tail.level !== head.level) {
    const isTailDeeper = tail.level.depth > head.level.depth;
    const group = isTailDeeper ? tail.level.group : head.level.group;
    if (!group) break;
    if (isTailDeeper) tail = group;
    else head = group;
    borders++;
  }
  return { tail, head, borders };
}

/** Gives an edge its ports from an end outward to the item `outer`, and returns the one on that item's border. */
function addPorts(
  edge: CompoundEdge,
  end: Item,
  outer: Item,
  farEnd: Item,
  isLeaving: boolean,
): Port | undefined {
  let port: Port | undefined;
  for (let inner: Item | undefined = end; inner && inner !== outer; inner = inner.level.group) {
    const { level } = inner;
    port = {
      edge,
      level,
      inner,
      innerPort: port,
      farEnd,
      isLeaving,
      side: 'top',
      hint: NaN,
      x: 0,
      y: 0,
      route: [],
    };
    level.ports.push(port);
  }
  return port;
}
