import {
  isHorizontalDir,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
  type LayoutOptions,
  type LayoutSize,
} from '../../layout/records';
import { placeEnds } from './chain-ends';
import { turnedBox, turnedPoint } from './columns';
import {
  mostRefinedWork,
  routeAroundCorners,
  type CornerRoutes,
  type LaneBorders,
} from './corner-routes';
import { buildLaneGraph, type InnerGroup, type LaneGraph } from './lane-graph';
import { connectBoxes, routeThroughRanks, type Placing } from './lane-routes';
import { rankBands } from './rank-bands';
import { divideLanes, type Region } from './rooms';
import { orderSpots, placeSpots, roomWidths, straightenPassages } from './spot-order';
import { planSpots, type SpotPlan } from './spots';

const leastHeader = 34;
const extraPasses = 3;
/** The least margin of a lane with edges along its border. */
const widenedMargin = 20;

/** What earlier passes found out. */
type KnownCorners = Pick<CornerRoutes, 'bent' | 'widened'>;

const noCorners: KnownCorners = { bent: new Set(), widened: new Set() };

/**
 * Lays out a graph whose outermost groups are lanes: side by side and all as long as the drawing, with common ranks. Writes
 * into its records what `compoundLayout` writes, and the length of the lanes' headers as `padTop`.
 */
export function layoutLanes(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  direction: Direction,
  options: LayoutOptions,
  margin = 24,
): LayoutSize {
  if (nodes.length === 0) return { width: 0, height: 0 };
  const graph = buildLaneGraph(nodes, edges, isHorizontalDir(direction), margin);
  const isUpward = direction === 'BT' || direction === 'RL';
  const layOut = (known: KnownCorners) => runPass(graph, edges, isUpward, options, known);

  // Edges around corners need no room in the ranks. Without them the ranks move together, which may open the way for
  // further edges or close it for these.
  let known = noCorners;
  let result = layOut(known);
  for (let pass = 0; pass < extraPasses && result.work <= mostRefinedWork; pass++) {
    const bent = new Set([...result.bent].filter((link) => pass === 0 || known.bent.has(link)));
    const widened = new Set([...known.widened, ...result.widened]);
    if (bent.size === known.bent.size && widened.size === known.widened.size) break;
    known = { bent, widened };
    result = layOut(known);
  }
  if ([...known.bent].some((link) => !result.bent.has(link))) result = layOut(noCorners);
  return result.size;
}

function runPass(
  graph: LaneGraph,
  edges: readonly CompoundEdge[],
  isUpward: boolean,
  options: LayoutOptions,
  known: KnownCorners,
): CornerRoutes & { readonly size: LayoutSize } {
  const { lanes, items, straightEdges, areRows } = graph;
  const plan = planSpots(graph, known.bent);
  const { ranks, spotOf, chains } = plan;
  const { regions, borders, width } = placeAcross(graph, plan, options, known);

  const header = lanes.reduce((most, { box }) => Math.max(most, box.padTop), leastHeader);
  const { rankSep } = options;
  const { bands, end: height } = rankBands(ranks, chains, graph, rankSep, header, known.bent);

  for (const { lane, start, end } of borders) {
    const box = { x: (start + end) / 2, y: height / 2, w: end - start, h: height };
    Object.assign(lane.box, turnedBox(box, areRows), { padTop: header });
  }
  const middleOf = (rank: number) => {
    const { start = 0, length = 0 } = bands[rank] ?? {};
    return start + length / 2;
  };
  // Headers stay where they are when the flow runs towards them.
  const turnFlow = (y: number) => (isUpward ? header + height - y : y);
  const place: Placing = (x, y) => turnedPoint({ x, y: turnFlow(y) }, areRows);
  for (const item of items) {
    Object.assign(item.box, place(spotOf.get(item)?.x ?? 0, middleOf(item.rank)));
  }
  for (const [group, region] of regions.groups) encloseMembers(group, region, areRows);
  for (const edge of straightEdges) connectBoxes(edge);

  const bordersOf = ({ box }: InnerGroup) => {
    const { y, h } = turnedBox(box, areRows);
    return { entry: turnFlow(y) - h / 2, exit: turnFlow(y) + h / 2 };
  };
  for (const chain of chains) {
    routeThroughRanks(chain, bands, bordersOf, place, areRows ? 1 : 0);
  }
  const upright = { width, height };
  const routes = routeAroundCorners(graph, edges, borders, upright);
  return { ...routes, size: areRows ? { width: height, height: width } : upright };
}

/** Gives all spots and lanes their places across the flow. */
function placeAcross(
  graph: LaneGraph,
  plan: SpotPlan,
  options: LayoutOptions,
  known: KnownCorners,
) {
  const { ranks } = plan;
  orderSpots(ranks);
  const regions = divideLanes(graph, plan);
  if (graph.groups.length > 0) orderSpots(ranks);

  const widths = roomWidths(ranks, options);
  for (const region of regions.groups.values()) region.measure(widths, options.nodeSep);
  let width = 0;
  const borders = regions.lanes.map(({ lane, region }): LaneBorders => {
    const margin = known.widened.has(lane) ? Math.max(lane.margin, widenedMargin) : lane.margin;
    const start = width;
    region.measure(widths, options.nodeSep);
    width += Math.max(region.width + 2 * margin, lane.box.minW);
    region.place(start + margin, width - margin, options.nodeSep);
    return { lane, start, end: width, margin };
  });
  placeSpots(ranks, options);
  straightenPassages(plan.chains, ranks, options);
  placeEnds(plan.chains, known.bent);
  return { regions, borders, width };
}

/** Draws a group around its members, which have their places. */
function encloseMembers({ box, members }: InnerGroup, region: Region, areRows: boolean) {
  const left = Math.min(...members.map(({ x, w }) => x - w / 2));
  const right = Math.max(...members.map(({ x, w }) => x + w / 2));
  const top = Math.min(...members.map(({ y, h }) => y - h / 2)) - box.padTop;
  const bottom = Math.max(...members.map(({ y, h }) => y + h / 2)) + box.padBottom;
  const width = Math.max(right - left + 2 * box.padX, box.minW);
  box.w = width;
  box.h = bottom - top;
  box.x = (left + right) / 2;
  box.y = (top + bottom) / 2;
  if (areRows) return;
  // A title that is wider than the members may reach over the room of others on one side, but not on both.
  const { start, end, inset } = region;
  const inRoom = clamp(box.x, start - inset + width / 2, end + inset - width / 2);
  box.x = clamp(inRoom, right + box.padX - width / 2, left - box.padX + width / 2);
}

const clamp = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));
