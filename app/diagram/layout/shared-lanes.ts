import { isAligned, type Point } from './route-points';

interface LaneEnd {
  /** Lines that leave or meet the same thing at the same place have the same one. */
  readonly port: string;
  /** The line may end a little beside its place. */
  readonly isLoose: boolean;
}

/** A line along the axes, and what it joins. */
export interface LaneLine {
  readonly points: readonly Point[];
  readonly ends: readonly [LaneEnd, LaneEnd];
  /** The room that it wants beside others. */
  readonly breadth: number;
}

interface SeparatedLine {
  readonly points: readonly Point[];
  /** How much further than before its lane and those beside it reach to both sides. */
  readonly spread: number;
}

/** The inner piece of a line; its neighbours follow it sideways. Read as if it were upright. */
interface LanePiece {
  readonly line: LaneLine;
  /** Its first point in the line. */
  readonly index: number;
  readonly isLevel: boolean;
  readonly place: number;
  readonly low: number;
  readonly high: number;
  readonly arms: readonly [Arm, Arm];
}

/** A piece beside another one: where it joins that, and whether it lies beyond it (1) or before it (-1). */
interface Arm {
  readonly at: number;
  readonly way: number;
}

interface MovedLine {
  readonly points: Point[];
  spread: number;
}

/** Pieces that may run on top of each other, since all of them lead from or to one thing. */
interface Lane {
  readonly pieces: LanePiece[];
}

/** Against a crossing, which only disturbs: an arm that lies on another one misleads. */
const overlapCost = 100;
/** How far arms are moved aside. */
const sideStep = 6;
/** Where more pieces than this run side by side, they stay as they are. */
const mostPieces = 200;

/**
 * Moves the inner pieces of lines side by side where they run on top of each other, so that nobody reads one line as another:
 * all of them within `room`. Lines that have an end in common may share a piece.
 */
export function separateLanes(
  lines: readonly LaneLine[],
  room = Infinity,
): readonly SeparatedLine[] {
  const moved = new Map<LaneLine, MovedLine>();
  const pieces = lines.flatMap(innerPieces);
  for (const isLevel of [false, true]) {
    const sorted = pieces
      .filter((piece) => piece.isLevel === isLevel)
      .sort((one, other) => one.place - other.place);
    for (const group of joined(sorted, areNear)) {
      if (group.length < 2 || group.length > mostPieces) continue;
      group.sort((one, other) => one.low - other.low);
      let reach = -Infinity;
      const runs = joined(group, (one, other) => {
        reach = Math.max(reach, one.high);
        return other.low <= reach;
      });
      for (const run of runs) setApart(run, moved, room);
    }
  }
  return lines.map((line) => moved.get(line) ?? { points: line.points, spread: 0 });
}

const areNear = (one: LanePiece, other: LanePiece) =>
  other.place - one.place <= (one.line.breadth + other.line.breadth) / 2;

function innerPieces(line: LaneLine): readonly LanePiece[] {
  const { points } = line;
  return points.slice(0, -3).flatMap((before, at) => {
    const [from = before, to = before, after = before] = points.slice(at + 1, at + 4);
    if (!isAligned(from, to) || !isAligned(before, from) || !isAligned(to, after)) return [];
    const isLevel = Math.abs(from.x - to.x) > Math.abs(from.y - to.y);
    const [along, across] = isLevel ? (['x', 'y'] as const) : (['y', 'x'] as const);
    const place = from[across];
    return [
      {
        line,
        index: at + 1,
        isLevel,
        place,
        low: Math.min(from[along], to[along]),
        high: Math.max(from[along], to[along]),
        arms: [
          { at: from[along], way: Math.sign(before[across] - place) },
          { at: to[along], way: Math.sign(after[across] - place) },
        ],
      },
    ];
  });
}

/** Cuts a sorted list where a neighbour doesn't belong to the one before it. */
function joined<Item>(
  items: readonly Item[],
  belongs: (one: Item, other: Item) => boolean,
): readonly Item[][] {
  const groups: Item[][] = [];
  let last: Item | undefined;
  for (const item of items) {
    if (last !== undefined && belongs(last, item)) groups.at(-1)?.push(item);
    else groups.push([item]);
    last = item;
  }
  return groups;
}

function setApart(pieces: readonly LanePiece[], moved: Map<LaneLine, MovedLine>, room: number) {
  const found: Lane[] = [];
  for (const piece of pieces) {
    const lane = found.find((each) => mayShare(each, piece));
    if (lane) lane.pieces.push(piece);
    else found.push({ pieces: [piece] });
  }
  if (found.length < 2) return;
  const lanes: Lane[] = [];
  for (const lane of found) lanes.splice(bestPlace(lanes, lane), 0, lane);

  const breadths = lanes.map((lane) => Math.max(...lane.pieces.map(({ line }) => line.breadth)));
  const places: number[] = [];
  for (const [order, breadth] of breadths.entries()) {
    places.push(
      order === 0 ? 0 : (places.at(-1) ?? 0) + ((breadths[order - 1] ?? 0) + breadth) / 2,
    );
  }
  const width = places.at(-1) ?? 0;
  const scale = Math.min(1, room / width);
  const all = pieces.map(({ place }) => place);
  const [first, last] = [Math.min(...all), Math.max(...all)];
  const spread = Math.max(0, (width * scale - (last - first)) / 2);
  for (const [order, lane] of lanes.entries()) {
    const place = (first + last) / 2 + ((places[order] ?? 0) - width / 2) * scale;
    for (const { line, index, isLevel } of lane.pieces) {
      const known = moved.get(line) ?? { points: [...line.points], spread: 0 };
      moved.set(line, known);
      known.spread = Math.max(known.spread, spread);
      for (const at of [index, index + 1]) {
        const { x, y } = known.points[at] ?? { x: 0, y: 0 };
        known.points[at] = isLevel ? { x, y: place } : { x: place, y };
      }
    }
  }
  clearArms(lanes, moved);
}

/** Where no order of the lanes keeps arms from lying on each other, some are moved aside. */
function clearArms(lanes: readonly Lane[], moved: ReadonlyMap<LaneLine, MovedLine>) {
  for (const [order, lane] of lanes.entries()) {
    for (const piece of lane.pieces) {
      const beyond = lanes.slice(order + 1).flatMap((other) => other.pieces);
      for (const [end, arm] of piece.arms.entries()) {
        if (beyond.some((other) => other.arms.some((each) => areOneLine(arm, each)))) {
          moveArm(piece, end, moved.get(piece.line)?.points ?? []);
        }
      }
    }
  }
}

/** Whether an arm of a piece lies on that of another one beyond it. */
const areOneLine = (arm: Arm, other: Arm) => arm.way > 0 && other.way < 0 && arm.at === other.at;

/** Moves an arm inwards, with the end of its line, if that may be. */
function moveArm({ line, index, isLevel, low, high }: LanePiece, end: number, points: Point[]) {
  const [near, far] = end === 0 ? [index, index - 1] : [index + 1, index + 2];
  const isEnd = far === 0 || far === points.length - 1;
  if (isEnd && !line.ends[end === 0 ? 0 : 1].isLoose) return;
  for (const at of [near, far]) {
    const { x, y } = points[at] ?? { x: 0, y: 0 };
    const step = (isLevel ? x : y) === low ? sideStep : -sideStep;
    if (high - low > 2 * sideStep) points[at] = isLevel ? { x: x + step, y } : { x, y: y + step };
  }
}

/** Whether all that the piece would run on, and the piece itself, have one end in common. */
function mayShare({ pieces }: Lane, piece: LanePiece): boolean {
  // Where two only touch, one seems to go on as the other.
  const beneath = pieces.filter(({ low, high }) => low <= piece.high && piece.low <= high);
  return (
    beneath.length === 0 ||
    piece.line.ends.some(({ port }) =>
      beneath.every(({ line }) => line.ends.some((end) => end.port === port)),
    )
  );
}

/** Where among the others a lane is crossed least. */
function bestPlace(lanes: readonly Lane[], lane: Lane): number {
  let best = lanes.length;
  let cost = lanes.reduce((sum, before) => sum + costOf(before, lane), 0);
  let least = cost;
  for (let place = lanes.length - 1; place >= 0; place--) {
    const other = lanes[place];
    if (other) cost += costOf(lane, other) - costOf(other, lane);
    if (cost >= least) continue;
    best = place;
    least = cost;
  }
  return best;
}

function costOf(first: Lane, second: Lane): number {
  let cost = 0;
  for (const one of first.pieces) {
    for (const other of second.pieces) {
      for (const arm of one.arms) {
        if (arm.way > 0 && arm.at > other.low && arm.at < other.high) cost++;
        if (other.arms.some((each) => areOneLine(arm, each))) cost += overlapCost;
      }
      for (const { at, way } of other.arms) if (way < 0 && at > one.low && at < one.high) cost++;
    }
  }
  return cost;
}
