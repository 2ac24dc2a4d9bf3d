import type { Jog } from './jogs';
import { isDummy } from './layer-graph';
import type { LayerGraph, LayerNode } from './layer-graph';
import { NodeKind } from './records';
import type { LayoutOptions } from './records';
import { assignCurveTracks, assignStepTracks } from './tracks';

/** A rank in the drawing. */
export interface Band {
  readonly nodes: readonly LayerNode[];
  readonly height: number;
  /** Set when not only edges and their labels pass. */
  readonly hasNodes: boolean;
  top: number;
  /** The distance to the rank below. */
  gap: number;
}

/** How the levels of sideways runs lie in a gap. */
interface TrackMeasures {
  readonly margin: number;
  readonly spacing: number;
  readonly mostSpacing: number;
}

const stepTracks: TrackMeasures = { margin: 18, spacing: 10, mostSpacing: 14 };
const curveTracks: TrackMeasures = { margin: 28, spacing: 12, mostSpacing: 12 };

/** How much of an edge's sideways way its gap is high, up to so many times the usual gap. */
export const slope = 0.125;
export const mostStretch = 3;

/**
 * Stacks the ranks, with gaps that leave room for what runs between them. Edges with `jogs` get their levels; without
 * any, gaps grow with how far edges run to the side.
 */
export function spaceRanks(
  graph: LayerGraph,
  jogs: readonly Jog[] | undefined,
  options: LayoutOptions,
  scale: 1 | 2,
): readonly Band[] {
  const { rankSep, portSep, tracks } = options;
  const bands = graph.ranks.map((nodes): Band => {
    const height = nodes.reduce((highest, { h }) => Math.max(highest, h), 0);
    const hasNodes = !nodes.every(isDummy);
    return { nodes, height, hasNodes, top: 0, gap: rankSep / scale };
  });
  if (isPortRank(bands[0], NodeKind.topPort)) {
    for (const band of bands.slice(0, scale)) band.gap = portSep / scale;
  }
  if (isPortRank(bands.at(-1), NodeKind.bottomPort)) {
    for (const band of bands.slice(-1 - scale, -1)) band.gap = portSep / scale;
  }

  if (!jogs) growWithSlope(bands, (mostStretch * rankSep) / scale);
  if (!tracks) makeHeadRoom(graph, bands, (options.headRoom ?? 0) / 2);
  if (jogs) makeRoomForTracks(bands, jogs, options);

  let top = 0;
  for (const band of bands) {
    band.top = top;
    top += band.height + band.gap;
  }
  return bands;
}

/** The ports of a group's border stand alone, but for edges that pass them. */
const isPortRank = (band: Band | undefined, port: NodeKind) =>
  band !== undefined &&
  band.nodes.some(({ kind }) => kind === port) &&
  band.nodes.every(({ kind }) => kind === port || kind === NodeKind.dummy);

function growWithSlope(bands: readonly Band[], most: number) {
  for (const band of bands) {
    let widest = 0;
    for (const { below } of band.nodes) {
      for (const end of below.ends) widest = Math.max(widest, Math.abs(end.x - end.other.x));
    }
    band.gap = Math.max(band.gap, Math.min(most, slope * widest));
  }
}

/** Moves labels that stand alone in their rank away from the arrowheads that they face. */
function makeHeadRoom({ chains }: LayerGraph, bands: readonly Band[], room: number) {
  const ways = new Map<number, Set<boolean>>();
  for (const { label, edge } of chains) {
    if (label) ways.set(label.rank, (ways.get(label.rank) ?? new Set()).add(edge.reversed));
  }
  for (const [rank, reversed] of ways) {
    const above = bands[rank - 1];
    const band = bands[rank];
    if (!above || !band || reversed.size > 1 || band.hasNodes) continue;
    const [from, to] = reversed.has(true) ? [band, above] : [above, band];
    const move = Math.min(room, from.gap / 2);
    from.gap -= move;
    to.gap += move;
  }
}

function makeRoomForTracks(bands: readonly Band[], jogs: readonly Jog[], options: LayoutOptions) {
  const measures = options.tracks ? stepTracks : curveTracks;
  const gaps = new Map<number, Jog[]>();
  for (const jog of jogs) {
    const { rank } = jog.start.node;
    const inGap = gaps.get(rank);
    if (inGap) inGap.push(jog);
    else gaps.set(rank, [jog]);
  }
  for (const [rank, inGap] of gaps) {
    const band = bands[rank];
    if (!band) continue;
    const gap = gapToStation(bands, rank);
    for (const jog of inGap) jog.isWide = jog.width > 2 * gap;
    const needs = options.tracks ? assignStepTracks(inGap) : assignCurveTracks(inGap, gap);
    const height =
      needs.tracks > 0
        ? 2 * measures.margin + (needs.tracks - 1) * measures.spacing
        : Math.min(mostStretch * options.rankSep, needs.height);
    band.gap += Math.max(0, height - gap);
  }
}

/** The distance to the next rank where something stands. */
function gapToStation(bands: readonly Band[], rank: number): number {
  let gap = bands[rank]?.gap ?? 0;
  for (const band of bands.slice(rank + 1)) {
    if (band.nodes.some(({ isStation }) => isStation)) break;
    gap += band.gap;
  }
  return gap;
}

/** Where a level of the jog's gap lies. */
export function trackY(bands: readonly Band[], jog: Jog, track: number, isStep: boolean): number {
  const { margin, mostSpacing } = isStep ? stepTracks : curveTracks;
  const upper = bands[jog.start.node.rank];
  const lower = bands[jog.start.far.node.rank];
  if (!upper || !lower) return 0;
  const top = upper.top + upper.height;
  const bottom = lower.top;
  const inner = jog.levels - 1;
  const spacing = inner > 0 ? Math.min(mostSpacing, (bottom - top - 2 * margin) / inner) : 0;
  return (top + bottom) / 2 + (track - inner / 2) * spacing;
}
