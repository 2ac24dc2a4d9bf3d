/** What each row of the log is, by its first number. The names stand in files. */
export const rowKinds = ['v', 'frz', 'sub', 'drn', 'flow', 'fstop'] as const;
type RowKind = (typeof rowKinds)[number];

/** One thing that was played: what it was, its audio time, and the numbers that its kind has. */
export type LogEvent = readonly [kind: RowKind, time: number, ...numbers: number[]];

/** A kind, a time, and up to eight numbers. */
const width = 10;
const boxRows = 40_000;
const mostBoxes = 6;

/**
 * Keeps the last 240,000 rows, hours of music, as bare numbers in a few large boxes: so they take 19 MB, and no time
 * from the notes that are being planned. When all boxes are full, the oldest is emptied for what comes.
 */
export class RowShelf {
  #boxes: Float64Array[] = [];
  /** Rows in the last box. */
  #last = 0;

  get size(): number {
    return Math.max(0, this.#boxes.length - 1) * boxRows + this.#last;
  }

  /** The time of the oldest row; nothing is known of what was before. */
  get start(): number {
    return this.size > 0 ? this.#timeAt(0) : 0;
  }

  add([kind, ...numbers]: LogEvent): void {
    if (this.#boxes.length === 0 || this.#last === boxRows) {
      const oldest = this.#boxes.length === mostBoxes ? this.#boxes.shift() : undefined;
      this.#boxes.push(oldest ?? new Float64Array(boxRows * width));
      this.#last = 0;
    }
    const at = this.#last * width;
    // Another row may have lain here.
    this.#boxes.at(-1)?.fill(0, at, at + width);
    this.#boxes.at(-1)?.set([rowKinds.indexOf(kind), ...numbers], at);
    this.#last += 1;
  }

  /** Rows are added as they are planned: what is later than its neighbours lies near them. */
  takeBackAfter(time: number, longestPlan = 5): void {
    const kept: LogEvent[] = [];
    while (this.size > 0 && this.#timeAt(this.size - 1) > time - longestPlan) {
      const row = this.#rowAt(this.size - 1);
      if (row[1] <= time) kept.push(row);
      this.#last -= 1;
      if (this.#last === 0) {
        this.#boxes.pop();
        this.#last = this.#boxes.length > 0 ? boxRows : 0;
      }
    }
    for (const row of kept.reverse()) this.add(row);
  }

  /** The rows from a time up to another one, the first one first. */
  between(from: number, to: number): LogEvent[] {
    const found: LogEvent[] = [];
    for (let index = 0; index < this.size; index += 1) {
      const time = this.#timeAt(index);
      if (time >= from && time < to) found.push(this.#rowAt(index));
    }
    return found.sort(([, a], [, b]) => a - b);
  }

  /** The latest time among the rows that were added last. */
  latest(count: number): number {
    let latest = Number.NEGATIVE_INFINITY;
    for (let index = Math.max(0, this.size - count); index < this.size; index += 1) {
      latest = Math.max(latest, this.#timeAt(index));
    }
    return latest;
  }

  #timeAt(index: number): number {
    return this.#boxes[Math.floor(index / boxRows)]?.[(index % boxRows) * width + 1] ?? 0;
  }

  #rowAt(index: number): LogEvent {
    const at = (index % boxRows) * width;
    const box = this.#boxes[Math.floor(index / boxRows)];
    const [kind = 0, time = 0, ...numbers] = box?.subarray(at, at + width) ?? [];
    const name = rowKinds[kind] ?? 'v';
    const isLoop = (numbers.at(-1) ?? 0) > 0;
    return [name, time, ...numbers.slice(0, name === 'v' && !isLoop ? 6 : rowNumbers[name])];
  }
}

/** How many numbers follow a row's time. The last two of a voice are its loop, if it has one. */
const rowNumbers: Readonly<Record<RowKind, number>> = {
  v: 8,
  frz: 4,
  sub: 4,
  drn: 2,
  flow: 8,
  fstop: 1,
};
