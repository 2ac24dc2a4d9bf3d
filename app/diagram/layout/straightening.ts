import { roomBeside } from './coordinates';
import { isDummy } from './layer-graph';
import type { LayerGraph, LayerNode, PieceEnd } from './layer-graph';
import { NodeKind } from './records';
import type { LayoutOptions } from './records';

type Ranks = LayerGraph['ranks'];

/** The places where a dummy may stand; none when `low` is greater than `high`. */
interface Interval {
  readonly low: number;
  readonly high: number;
}

const neighbour = (ranks: Ranks, { rank, place }: LayerNode, side: 1 | -1) =>
  ranks[rank]?.[place + side];

/** Stands every long edge upright over one of its ends, where there is room. */
export function straightenChains({ ranks, chains }: LayerGraph, options: LayoutOptions): void {
  for (const { dummies, top, bottom } of chainsFromTopLeft(chains)) {
    const stops = dummies.filter(({ isStation }) => isStation);
    const [first] = stops;
    if (!first) continue;
    const intervals = stops.map((dummy) => freeInterval(ranks, dummy, options));
    const shared = {
      low: Math.max(...intervals.map(({ low }) => low)),
      high: Math.min(...intervals.map(({ high }) => high)),
    };
    if (shared.low <= shared.high) {
      const x = uprightPlace(first, top, bottom, shared);
      for (const dummy of stops) dummy.x = x;
      continue;
    }
  }
}
