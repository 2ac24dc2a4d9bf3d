import { settledPlaces, wantedStep } from '../../layout/edge-ends';
import type { LaneItem, LaneLink } from './lane-graph';
import type { Chain, Spot } from './spots';

/** An edge as it looks from one of its ends. */
interface End {
  readonly chain: Chain;
  readonly item: LaneItem;
  readonly spot: Spot;
  readonly next: Spot;
}

/**
 * Finds where edges meet their items: in the middle of the side, or apart from each other where several meet there. Those
 * `freed` from the ranks don't count.
 */
export function placeEnds(chains: readonly Chain[], freed: ReadonlySet<LaneLink>): void {
  const leaving = new Map<Spot, End[]>();
  const arriving = new Map<Spot, End[]>();
  for (const chain of chains) {
    const { link, stops } = chain;
    const [first, second] = stops;
    const [beforeLast, last] = stops.slice(-2);
    if (!first || !second || !beforeLast || !last) continue;
    chain.startX = first.x;
    chain.endX = last.x;
    if (freed.has(link)) continue;
    add(leaving, { chain, item: link.upper, spot: first, next: second });
    add(arriving, { chain, item: link.lower, spot: last, next: beforeLast });
  }
  const isShared = (ends: readonly End[] | undefined) => ends !== undefined && ends.length > 1;
  for (const [spot, ends] of leaving) {
    const places = spread(ends, (next) => isShared(arriving.get(next)));
    for (const [at, { chain }] of ends.entries()) chain.startX = spot.x + (places[at] ?? 0);
  }
  for (const [spot, ends] of arriving) {
    const places = spread(ends, (next) => isShared(leaving.get(next)));
    for (const [at, { chain }] of ends.entries()) chain.endX = spot.x + (places[at] ?? 0);
  }
}

function add(sides: Map<Spot, End[]>, end: End) {
  const ends = sides.get(end.spot);
  if (ends) ends.push(end);
  else sides.set(end.spot, [end]);
}

/** Brings the ends on one side into the order of where they lead, and each under or over its next stop if it can. */
function spread(ends: End[], isMovable: (next: Spot) => boolean): readonly number[] {
  const [first] = ends;
  if (!first || ends.length === 1) return [0];
  ends.sort((one, other) => one.next.x - other.next.x);
  const { item, spot } = first;
  const span = Math.min(item.box.span, item.w);
  const step = Math.min(wantedStep, span / (ends.length - 1));
  const wished = ends.map(({ next }, at) => {
    const distance = next.x - spot.x;
    return { wish: isMovable(next) ? distance / 2 : distance, lead: at * step, isBound: false };
  });
  return settledPlaces(wished, -span / 2, span / 2);
}
