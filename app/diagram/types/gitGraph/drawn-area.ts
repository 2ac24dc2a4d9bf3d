import type { Point } from '../../layout/route-points';
import type { GitDirection } from './model';

/** Leads from the axis of time to the drawing, and remembers how far that reaches. */
export class DrawnArea {
  #left = Infinity;
  #top = Infinity;
  #right = -Infinity;
  #bottom = -Infinity;

  constructor(readonly direction: GitDirection) {}

  place(along: number, across: number): Point {
    if (this.direction === 'LR') return { x: along, y: across };
    return { x: across, y: this.direction === 'TB' ? along : -along };
  }

  cover(...points: readonly Point[]): void {
    for (const { x, y } of points) {
      this.#left = Math.min(this.#left, x);
      this.#top = Math.min(this.#top, y);
      this.#right = Math.max(this.#right, x);
      this.#bottom = Math.max(this.#bottom, y);
    }
  }

  coverBox(left: number, top: number, width: number, height: number): void {
    this.cover({ x: left, y: top }, { x: left + width, y: top + height });
  }

  /** A point when nothing was drawn. */
  get bounds() {
    if (this.#left > this.#right) return { left: 0, top: 0, width: 0, height: 0 };
    const width = this.#right - this.#left;
    return { left: this.#left, top: this.#top, width, height: this.#bottom - this.#top };
  }
}
