import { svgNum } from '../../engine/svg-text';
import type { TextMeasurer } from '../../engine/text-style';
import type { IconHook } from '../../engine/type-module';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { edgeElement } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { path } from '../../kit/drawing/svg-path';
import { arrowHead, arrowInset } from '../../layout/markers';
import { directionTo, type Point } from '../../layout/route-points';
import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Box } from '../../layout/records';
import type { CynefinTransition, DomainName } from './model';
import { archStep, quadrants, relationOf, type FramePlaces } from './places';

const blockMargin = 8;
const ellipseMargin = 4;
const parallelStep = 56;
const samples = 48;
const halvings = 16;
const labelWrap = 200;
const labelGap = 6;
const archLabelGap = 3;
/** Between the ellipse and an arrow around it. */
const ellipseDistance = 16;
const borderGap = 4;
/** Where labels may stand along their curve, the best place first. */
const labelShares = [0.5, 0.35, 0.65, 0.2, 0.8];

type Quadratic = readonly [start: Point, control: Point, end: Point];

/** Draws transitions as bows that end beside the texts of their domains. */
export class TransitionDrawer {
  private readonly counts = new Map<string, number>();
  private readonly taken: Box[] = [];
  edges = '';
  labels = '';

  constructor(
    private readonly places: FramePlaces,
    private readonly measurer: TextMeasurer,
    private readonly labelSize: number,
    private readonly icons: IconHook | undefined,
  ) {}

  add({ from, to, label: text }: CynefinTransition): void {
    const arch = text ? this.archOf(from, to) : undefined;
    const curve = arch === undefined ? this.bow(from, to) : this.arch(from, to, arch);
    const ends = this.visibleEnds(curve, from, to);
    if (!ends) return;

    const [exit, entry] = ends;
    const id = `${from}-${to}`;
    this.edges += drawPiece(pieceOf(curve, exit, entry), id);
    const label = layoutLabel(text, false, this.measurer, this.labelSize, labelWrap);
    if (label.height === 0) return;
    const place =
      arch === undefined
        ? this.besideCurve(curve, ends, label)
        : beyond(pointOn(curve, 0.5), this.places.centre, label.height);
    this.taken.push({ ...place, w: label.width, h: label.height });
    this.labels += drawEdgeLabel(id, label, place.x, place.y, '', this.icons);
  }

  private middleOf(name: DomainName): Point {
    return this.places.blocks.get(name) ?? this.places.centre;
  }

  /** How many transitions took the same way already. */
  private countWay(way: string): number {
    const count = this.counts.get(way) ?? 0;
    this.counts.set(way, count + 1);
    return count;
  }

  /** Neighbours in a row may be joined over their texts: so high. */
  private archOf(from: DomainName, to: DomainName): number | undefined {
    const row = quadrants.get(from)?.[1] ?? -1;
    return relationOf(from, to) === 'beside' ? this.places.arches[row] : undefined;
  }

  private arch(from: DomainName, to: DomainName, height: number): Quadratic {
    const [start, end] = [this.middleOf(from), this.middleOf(to)];
    const middle = between(start, end, 0.5);
    const way = height < this.places.centre.y ? -1 : 1;
    const top = height + way * archStep * this.countWay([from, to].sort().join(' '));
    return [start, { x: middle.x, y: middle.y + 2 * (top - middle.y) }, end];
  }

  /** A slight bow away from the middle of the frame, or one around the ellipse there, on the side with more room. */
  private bow(from: DomainName, to: DomainName): Quadratic {
    const { centre, rx, ry } = this.places;
    const [start, end] = [this.middleOf(from), this.middleOf(to)];
    const middle = between(start, end, 0.5);
    const way = directionTo(start, end);
    const normal = { x: -way.y, y: way.x };
    const pair = [from, to].sort().join(' ');
    const bent = (way: Point, depth: number): Quadratic => [
      start,
      { x: middle.x + way.x * depth, y: middle.y + way.y * depth },
      end,
    ];
    const opposite = { x: -normal.x, y: -normal.y };
    if (relationOf(from, to) !== 'across') {
      const lean = normal.x * (middle.x - centre.x) + normal.y * (middle.y - centre.y);
      const length = Math.hypot(end.x - start.x, end.y - start.y);
      const depth = 0.15 * length + parallelStep * this.countWay(pair);
      return bent(lean >= 0 ? normal : opposite, depth);
    }
    const depth = 2 * (Math.hypot(rx * normal.x, ry * normal.y) + ellipseDistance);
    const candidate = (way: Point) => {
      const key = `${pair} ${way.x > 0}`;
      const count = this.counts.get(key) ?? 0;
      const curve = bent(way, depth + parallelStep * count);
      return { key, curve, cost: this.hits(curve, from, to) + count };
    };
    const [one, other] = [candidate(normal), candidate(opposite)];
    const { key, curve } = other.cost < one.cost ? other : one;
    this.countWay(key);
    return curve;
  }

  /** How much of a curve lies over the texts of other domains. */
  private hits(curve: Quadratic, from: DomainName, to: DomainName): number {
    const others = [...this.places.blocks.keys()].filter((name) => name !== from && name !== to);
    return Array.from({ length: samples }, (_, index) => pointOn(curve, index / samples)).filter(
      (point) => others.some((name) => this.isInside(point, name)),
    ).length;
  }

  private isInside({ x, y }: Point, name: DomainName): boolean {
    const { centre, rx, ry } = this.places;
    const block = this.places.blocks.get(name);
    if (!block) {
      const [dx, dy] = [
        (x - centre.x) / (rx + ellipseMargin),
        (y - centre.y) / (ry + ellipseMargin),
      ];
      return dx ** 2 + dy ** 2 <= 1;
    }
    return (
      Math.abs(x - block.x) <= block.w / 2 + blockMargin &&
      Math.abs(y - block.y) <= block.h / 2 + blockMargin
    );
  }

  /** Where the curve leaves the one domain and reaches the other; nothing when it never comes out. */
  private visibleEnds(curve: Quadratic, from: DomainName, to: DomainName) {
    const isIn = (name: DomainName) => (t: number) => this.isInside(pointOn(curve, t), name);
    const isInSource = isIn(from);
    const isInTarget = isIn(to);
    let sample = 1;
    while (sample <= samples && isInSource(sample / samples)) sample++;
    if (sample > samples) return undefined;
    const exit = borderBetween((sample - 1) / samples, sample / samples, isInSource);
    while (sample <= samples && !isInTarget(sample / samples)) sample++;
    const entry =
      sample > samples
        ? 1
        : borderBetween((sample - 1) / samples, sample / samples, (t) => !isInTarget(t));
    return [exit, entry] as const;
  }

  /** The first free place beside the visible part of a curve, from its middle on. */
  private besideCurve(
    curve: Quadratic,
    [exit, entry]: readonly [number, number],
    { width: w, height: h }: LabelLayout,
  ): Point {
    const [start, , end] = curve;
    const way = directionTo(start, end);
    const side = isLeftTurn(curve) ? -1 : 1;
    // Away from the hollow side of the bow.
    const normal = { x: -side * way.y, y: side * way.x };
    const distance = (Math.abs(normal.x) * w) / 2 + (Math.abs(normal.y) * h) / 2 + labelGap;
    const most = this.places.width - w / 2 - borderGap;
    const spots = labelShares.flatMap((share) =>
      [1, -1].map((way): Point => {
        const at = pointOn(curve, exit + (entry - exit) * share);
        const x = at.x + normal.x * distance * way;
        const y = at.y + normal.y * distance * way;
        return { x: Math.max(w / 2 + borderGap, Math.min(x, most)), y };
      }),
    );
    const [first = this.places.centre] = spots;
    return spots.find((spot) => this.isFree({ ...spot, w, h })) ?? first;
  }

  private isFree(box: Box): boolean {
    const { centre, rx, ry, blocks } = this.places;
    const dx = Math.max(0, Math.abs(box.x - centre.x) - box.w / 2) / rx;
    const dy = Math.max(0, Math.abs(box.y - centre.y) - box.h / 2) / ry;
    return (
      dx ** 2 + dy ** 2 >= 1 &&
      [...blocks.values(), ...this.taken].every(
        (other) =>
          Math.abs(other.x - box.x) >= (other.w + box.w) / 2 + borderGap ||
          Math.abs(other.y - box.y) >= (other.h + box.h) / 2,
      )
    );
  }
}

/** Where a condition that holds at `low` and not at `high` ends. */
function borderBetween(low: number, high: number, holds: (t: number) => boolean): number {
  let [from, to] = [low, high];
  for (let step = 0; step < halvings; step++) {
    const middle = (from + to) / 2;
    if (holds(middle)) from = middle;
    else to = middle;
  }
  return (from + to) / 2;
}

/** A label's place behind a point, away from the middle of the frame. */
const beyond = ({ x, y }: Point, centre: Point, height: number): Point => ({
  x,
  y: y + (y < centre.y ? -1 : 1) * (height / 2 + archLabelGap),
});

/** Whether the curve bends to the left of its way. */
const isLeftTurn = ([start, control, end]: Quadratic) =>
  (start.y - end.y) * (control.x - start.x) + (end.x - start.x) * (control.y - start.y) < 0;

const between = (one: Point, other: Point, t: number): Point => ({
  x: one.x + (other.x - one.x) * t,
  y: one.y + (other.y - one.y) * t,
});

const pointOn = ([start, control, end]: Quadratic, t: number): Point =>
  between(between(start, control, t), between(control, end, t), t);

function pieceOf(curve: Quadratic, from: number, to: number): Quadratic {
  const [start, control, end] = curve;
  const first = between(start, control, from);
  const second = between(control, end, from);
  return [pointOn(curve, from), between(first, second, to), pointOn(curve, to)];
}

function drawPiece([start, control, end]: Quadratic, id: string): string {
  const way = directionTo(control, end);
  const inset = arrowInset('arrow_point');
  const stop = `${svgNum(end.x - way.x * inset)},${svgNum(end.y - way.y * inset)}`;
  return edgeElement({
    id,
    d: path`M${start.x},${start.y}Q${control.x},${control.y} ` + stop,
    markers: arrowHead('arrow_point', end.x, end.y, way.x, way.y, 'var(--_l)'),
  });
}
