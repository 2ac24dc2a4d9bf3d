import { path } from '../../kit/drawing/svg-path';
import type { Point } from '../../layout/route-points';
import { distanceOf, type Circle } from './lens';

/** Rounding must not part circles that touch. */
const tolerance = 1 + 1e-9;

/** A place where two circles cross. */
interface Crossing extends Point {
  readonly circles: readonly Circle[];
}

/** The outline of what lies in all circles, as path data; empty when nothing does. */
export function regionOutline(circles: readonly Circle[]): string {
  const smallest = circles.reduce((least, circle) => (circle.r < least.r ? circle : least));
  const crossings = crossingsOf(circles);
  if (crossings.length < 2) {
    const isInAll = circles.every(
      (circle) =>
        circle === smallest || distanceOf(circle, smallest) + smallest.r <= circle.r * tolerance,
    );
    return isInAll ? fullCircle(smallest) : '';
  }
  const middle = {
    x: crossings.reduce((sum, { x }) => sum + x, 0) / crossings.length,
    y: crossings.reduce((sum, { y }) => sum + y, 0) / crossings.length,
  };
  const corners = crossings.toSorted(
    (one, other) => angleFrom(middle, one) - angleFrom(middle, other),
  );
  const sides = corners.map((corner, index) =>
    sideBetween(corner, corners[(index + 1) % corners.length] ?? corner),
  );
  const [start = middle] = corners;
  return `${path`M${start.x},${start.y}`}${sides.join('')}Z`;
}

const angleFrom = (middle: Point, { x, y }: Point) => Math.atan2(y - middle.y, x - middle.x);

/** Two half arcs: one alone can't end where it began. */
function fullCircle({ x, y, r }: Circle): string {
  return path`M${x - r},${y}A${r},${r} 0 1 1 ${x + r},${y}A${r},${r} 0 1 1 ${x - r},${y}Z`;
}

/** The crossings that lie in all circles. */
function crossingsOf(circles: readonly Circle[]): readonly Crossing[] {
  const crossings: Crossing[] = [];
  for (const [index, one] of circles.entries()) {
    for (const other of circles.slice(index + 1)) {
      const distance = distanceOf(one, other);
      const cross = distance < one.r + other.r && distance > Math.abs(one.r - other.r);
      if (!cross) continue;
      const along = (one.r ** 2 - other.r ** 2 + distance ** 2) / (2 * distance);
      const aside = Math.sqrt(Math.max(one.r ** 2 - along ** 2, 0));
      const [dx, dy] = [(other.x - one.x) / distance, (other.y - one.y) / distance];
      for (const side of [aside, -aside]) {
        const place = { x: one.x + along * dx + side * dy, y: one.y + along * dy - side * dx };
        const isInAll = circles.every(
          (circle) =>
            circle === one || circle === other || distanceOf(circle, place) <= circle.r * tolerance,
        );
        if (isInAll) crossings.push({ ...place, circles: [one, other] });
      }
    }
  }
  return crossings;
}

/** The arc from one corner to the next, on the circle that both lie on; of two, on the one that stays nearer. */
function sideBetween(from: Crossing, to: Crossing): string {
  const between = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  const arcs = from.circles
    .filter((circle) => to.circles.includes(circle))
    .map((circle) => {
      const start = angleFrom(circle, from);
      const turn = 2 * Math.PI;
      const sweep = (((angleFrom(circle, to) - start) % turn) + turn) % turn || turn;
      const halfway = {
        x: circle.x + circle.r * Math.cos(start + sweep / 2),
        y: circle.y + circle.r * Math.sin(start + sweep / 2),
      };
      return { r: circle.r, sweep, distance: distanceOf(halfway, between) };
    })
    .sort((one, other) => one.distance - other.distance);
  const [arc] = arcs;
  if (!arc) return path`L${to.x},${to.y}`;
  return path`A${arc.r},${arc.r} 0 ${arc.sweep > Math.PI ? 1 : 0} 1 ${to.x},${to.y}`;
}
