/** The columns of the grid, or its rows, in pixels. Those that hold nothing have no room. */
export class Tracks {
  private readonly places: ReadonlyMap<number, number>;
  private readonly sizes: number[];
  private readonly gaps: number[];
  /** The borders of groups that lie before and behind each one. */
  private readonly before: number[];
  private readonly behind: number[];
  private starts: readonly number[] = [];

  constructor(cells: readonly { readonly at: number; readonly size: number }[], gap: number) {
    const used = [...new Set(cells.map(({ at }) => at))].sort((one, other) => one - other);
    this.places = new Map(used.map((at, place) => [at, place]));
    this.sizes = used.map(() => 0);
    this.gaps = used.map((_, place) => (place < used.length - 1 ? gap : 0));
    this.before = used.map(() => 0);
    this.behind = used.map(() => 0);
    for (const { at, size } of cells) this.widen(at, size);
  }

  private placeOf(at: number): number {
    return this.places.get(at) ?? 0;
  }

  size(at: number): number {
    return this.sizes[this.placeOf(at)] ?? 0;
  }

  widen(at: number, size: number): void {
    raise(this.sizes, this.placeOf(at), size);
  }

  widenGap(at: number, size: number): void {
    raise(this.gaps, this.placeOf(at), size);
  }

  addBorders(first: number, last: number, before: number, behind: number): void {
    raise(this.before, this.placeOf(first), before);
    raise(this.behind, this.placeOf(last), behind);
  }

  /** From the beginning of one to the end of another, without the borders around them. */
  extent(first: number, last: number): number {
    const from = this.placeOf(first);
    const to = this.placeOf(last);
    let length = 0;
    for (let place = from; place <= to; place++) {
      length += this.sizes[place] ?? 0;
      if (place > from) length += this.before[place] ?? 0;
      if (place < to) length += (this.behind[place] ?? 0) + (this.gaps[place] ?? 0);
    }
    return length;
  }

  /** Gives all their places and returns the whole length. */
  settle(): number {
    let end = 0;
    this.starts = this.sizes.map((size, place) => {
      const start = end + (this.before[place] ?? 0);
      end = start + size + (this.behind[place] ?? 0) + (this.gaps[place] ?? 0);
      return start;
    });
    return end;
  }

  /** The middles of the gaps between them, and a place on both sides of all. Only borders of groups may lie there. */
  strips(outside: number): readonly number[] {
    const behind = this.starts.map((start, place) => {
      const end = start + (this.sizes[place] ?? 0) + (this.behind[place] ?? 0);
      return end + ((this.gaps[place] ?? 0) / 2 || outside);
    });
    return [-outside, ...behind];
  }

  start(at: number): number {
    return this.starts[this.placeOf(at)] ?? 0;
  }
}

const raise = (values: number[], place: number, value: number) => {
  values[place] = Math.max(values[place] ?? 0, value);
};
