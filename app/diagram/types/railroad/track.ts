import { svgNum } from '../../engine/svg-text';

type Turn = 0 | 1;

const arrowSize = 7;

/** The lines and arrows of a rule as path data. */
export class Track {
  /** Straight pieces and arcs. */
  lines = '';
  arrows = '';

  constructor(private readonly radius: number) {}

  moveTo(x: number, y: number): this {
    this.lines += `M${svgNum(x)},${svgNum(y)}`;
    return this;
  }

  across(x: number): this {
    this.lines += `H${svgNum(x)}`;
    return this;
  }

  upright(y: number): this {
    this.lines += `V${svgNum(y)}`;
    return this;
  }

  /** A quarter circle to the right or left (1 or -1) and down or up; `turn` 1 bends it clockwise. */
  arc(right: 1 | -1, down: 1 | -1, turn: Turn): this {
    const r = this.radius;
    this.lines += `a${svgNum(r)},${svgNum(r)} 0 0 ${turn} ${svgNum(right * r)},${svgNum(down * r)}`;
    return this;
  }

  /** A straight piece, unless it has no length. */
  line(from: number, to: number, y: number): void {
    if (to > from) this.moveTo(from, y).across(to);
  }

  /** An arrow on the track that points right or left (1 or -1) and has its tip at that place. */
  arrow(tip: number, y: number, direction: 1 | -1): void {
    const base = `${svgNum(tip - direction * arrowSize)},${svgNum(y - arrowSize / 2)}`;
    const point = `${svgNum(direction * arrowSize)},${svgNum(-arrowSize / 2)}`;
    this.arrows += `M${base}v${arrowSize}l${point}z`;
  }
}
