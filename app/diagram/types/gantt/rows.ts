import type { PlacedTask } from './placement';

/** The rows of a chart, from top to bottom, and the sections that they belong to. */
interface ChartRows {
  readonly rows: ReadonlyMap<PlacedTask, number>;
  readonly bands: readonly SectionBand[];
  readonly count: number;
}

/** Neighbouring rows of one section. */
export interface SectionBand {
  readonly name: string;
  /** Which of the chart's sections it is, in their order. */
  readonly section: number;
  readonly firstRow: number;
  rowCount: number;
}

/** Each task gets a row of its own; in a compact chart those of a section share rows where they don't cover each other. */
export function layoutRows(tasks: readonly PlacedTask[], isCompact: boolean): ChartRows {
  const sections = new Map<string, PlacedTask[]>();
  for (const placed of tasks) {
    const name = placed.scheduled.task.section;
    const members = sections.get(name);
    if (members) members.push(placed);
    else sections.set(name, [placed]);
  }
  const order = new Map([...sections.keys()].map((name, index) => [name, index]));
  const rows = new Map<PlacedTask, number>();
  const bands: SectionBand[] = [];
  let count = 0;
  const addRows = (name: string, rowCount: number) => {
    const band = bands.at(-1);
    if (band?.name === name) band.rowCount += rowCount;
    else bands.push({ name, section: order.get(name) ?? 0, firstRow: count, rowCount });
    count += rowCount;
  };
  if (isCompact) {
    for (const [name, members] of sections) addRows(name, packRows(members, count, rows));
  } else {
    for (const placed of tasks) {
      rows.set(placed, count);
      addRows(placed.scheduled.task.section, 1);
    }
  }
  return { rows, bands, count };
}

/** Gives each task the first row that is free from its beginning on. Returns how many they take. */
function packRows(
  tasks: readonly PlacedTask[],
  firstRow: number,
  rows: Map<PlacedTask, number>,
): number {
  const rowEnds: number[] = [];
  const startOf = ({ scheduled, bar }: PlacedTask) =>
    bar ? (scheduled.startTime ?? Infinity) : Infinity;
  for (const placed of tasks.toSorted((one, other) => startOf(one) - startOf(other) || 0)) {
    const [left, right] = placed.extent;
    const free = placed.bar ? rowEnds.findIndex((end) => end <= left) : -1;
    const row = free < 0 ? rowEnds.length : free;
    rowEnds[row] = placed.bar ? right : Infinity;
    rows.set(placed, firstRow + row);
  }
  return rowEnds.length;
}
