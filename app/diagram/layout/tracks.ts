import { curvesComeClose } from './curve-distance';
import {
  conflict,
  crossingsWhenAbove,
  isUpright,
  nearPairs,
  overlap,
  sharesEnd,
  touch,
} from './jogs';
import type { Jog } from './jogs';

/** What the jogs between two ranks ask of the gap there: room for levels, or else a least height. */
interface GapNeeds {
  readonly tracks: number;
  readonly height: number;
}

const noNeeds: GapNeeds = { tracks: 0, height: 0 };

/** With more jogs in one gap, they are only kept from lying on each other. */
const mostOrdered = 400;
/** Curves nearer than this are hard to follow; wide ones run along each other for longer. */
const leastDistance = 4;
const leastWideDistance = 8;

/** Gives the jogs of one gap levels in its whole height, so that edges drawn as steps don't run on top of each other. */
export function assignStepTracks(jogs: readonly Jog[]): GapNeeds {
  const sideways = jogs.filter((jog) => !isUpright(jog)).sort(widestFirst);
  if (sideways.length > mostOrdered) stack(sideways);
  else arrange(sideways);
  const tracks = Math.max(0, ...sideways.map(({ track }) => track + 1));
  for (const jog of sideways) jog.levels = tracks;
  return { tracks, height: 0 };
}

/**
 * The same for rounded curves, which only need levels where they would come too close to each other. Where most of them
 * cross anyway, a higher gap serves better. `gap` is the height so far.
 */
export function assignCurveTracks(jogs: readonly Jog[], gap: number): GapNeeds {
  const sideways = jogs.filter((jog) => !isUpright(jog)).sort(widestFirst);
  if (sideways.length > mostOrdered) return noNeeds;
  const pairs = nearPairs(sideways);
  const crowded = crowdedJogs(sideways, pairs, gap);
  if (crowded.size === 0) return noNeeds;

  let against = 0;
  let along = 0;
  const concerned = new Set(crowded);
  for (const [one, other] of pairs) {
    if (crowded.has(one) && crowded.has(other)) {
      if (!overlap(one, other)) continue;
      if (!isSameWay(one, other)) against++;
      else if (!sharesEnd(one, other)) along++;
    } else if ((crowded.has(one) || crowded.has(other)) && touch(one, other)) {
      for (const jog of [one, other]) if (!jog.isWide) concerned.add(jog);
    }
  }
  if (against > along) {
    return { tracks: 0, height: Math.max(...sideways.map(({ width }) => width / 2)) };
  }
  for (const group of arrange(sideways.filter((jog) => concerned.has(jog)))) {
    const highest = Math.min(...group.map(({ track }) => track));
    for (const jog of group) jog.track -= highest;
  }
  return { tracks: Math.max(...sideways.map(({ levels }) => levels)), height: 0 };
}

const widestFirst = (one: Jog, other: Jog) => other.width - one.width || one.low - other.low;

const isSameWay = (one: Jog, other: Jog) => one.from < one.to === other.from < other.to;

/** The jogs that need levels: wide ones in each other's way, and curves that would come too close. */
function crowdedJogs(
  jogs: readonly Jog[],
  pairs: readonly (readonly [Jog, Jog])[],
  gap: number,
): ReadonlySet<Jog> {
  arrange(jogs.filter(({ isWide }) => isWide));
  const crowded = new Set(jogs.filter(({ levels }) => levels > 1));
  for (const jog of jogs) {
    jog.track = -1;
    jog.levels = 0;
  }
  for (const [one, other] of pairs) {
    if (crowded.has(one) && crowded.has(other)) continue;
    if (!isSameWay(one, other) || !conflict(one, other)) continue;
    const distance = one.isWide || other.isWide ? leastWideDistance : leastDistance;
    if (curvesComeClose(one, other, gap, distance)) crowded.add(one).add(other);
  }
  return crowded;
}

/** Puts each jog on the highest level where it lies on no other. */
function stack(jogs: readonly Jog[]) {
  const levels: Jog[][] = [];
  for (const jog of jogs) {
    let track = levels.findIndex((level) => !level.some((other) => conflict(jog, other)));
    if (track < 0) track = levels.push([]) - 1;
    levels[track]?.push(jog);
    jog.track = track;
  }
}

/** A jog and what its level has to heed. */
interface Place {
  readonly jog: Jog;
  /** Jogs that may not share its level. */
  readonly rivals: Jog[];
  /** Jogs that have to run above it, and those that have to run below. */
  readonly above: Jog[];
  readonly below: Place[];
  /** How many of those above have no level yet. */
  waiting: number;
  /** The jogs with which it hangs together. */
  group: Place[];
}

/** Gives the jogs levels so that they cross seldom. Returns the groups that hang together. */
function arrange(jogs: readonly Jog[]): readonly (readonly Jog[])[] {
  const places = new Map(jogs.map((jog) => [jog, newPlace(jog)]));
  for (const [one, other] of nearPairs(jogs)) {
    const first = places.get(one);
    const second = places.get(other);
    if (!first || !second || !touch(one, other)) continue;
    if (conflict(one, other)) {
      first.rivals.push(other);
      second.rivals.push(one);
    }
    joinGroups(first, second);
    const order = crossingsWhenAbove(one, other) - crossingsWhenAbove(other, one);
    if (order < 0) putAbove(first, second);
    else if (order > 0) putAbove(second, first);
  }

  const open = new Set(places.values());
  while (open.size > 0) {
    const place = leastWaiting(open);
    if (!place) break;
    open.delete(place);
    const { jog, rivals, above, below } = place;
    const taken = new Set(rivals.map(({ track }) => track));
    jog.track = Math.max(-1, ...above.map(({ track }) => track)) + 1;
    while (taken.has(jog.track)) jog.track++;
    for (const lower of below) lower.waiting--;
  }

  const groups = [...new Set(Array.from(places.values(), ({ group }) => group))].map((group) =>
    group.map(({ jog }) => jog),
  );
  for (const group of groups) {
    const tracks = group.map(({ track }) => track);
    const levels = Math.max(...tracks) - Math.min(...tracks) + 1;
    for (const jog of group) jog.levels = levels;
  }
  return groups;
}

function newPlace(jog: Jog): Place {
  const group: Place[] = [];
  const place = { jog, rivals: [], above: [], below: [], waiting: 0, group };
  group.push(place);
  return place;
}

function joinGroups(one: Place, other: Place) {
  if (one.group === other.group) return;
  const [small, large] =
    one.group.length < other.group.length ? [one.group, other.group] : [other.group, one.group];
  for (const place of small) {
    large.push(place);
    place.group = large;
  }
}

function putAbove(upper: Place, lower: Place) {
  lower.above.push(upper.jog);
  upper.below.push(lower);
  lower.waiting++;
}

/** The first place that waits for none, or for the fewest. */
function leastWaiting(places: ReadonlySet<Place>): Place | undefined {
  let least: Place | undefined;
  for (const place of places) {
    if (!least || place.waiting < least.waiting) least = place;
    if (least.waiting === 0) break;
  }
  return least;
}
