import type { PointLabels } from './point-labels';
import type { PlacedPoint } from './points';

/** Nobody looks up more than these. */
const mostNumbers = 60;
/** After so many rounds all points have numbers. */
const rounds = 3;

/** What a legend explains. */
export type PointNumbers = ReadonlyMap<PlacedPoint, number>;

/** Gives points a number in place of their name, as long as some names find no free place. */
export function numberPoints(
  points: readonly PlacedPoint[],
  place: (numbers: PointNumbers) => PointLabels,
): { readonly labels: PointLabels; readonly numbers: PointNumbers } {
  let numbers: PointNumbers = new Map();
  const named = place(numbers);
  let labels = named;
  for (let round = 1; round <= rounds; round++) {
    const crowded = new Set(labels.crowded);
    if (labels.crowded.every((point) => numbers.has(point))) break;
    const numbered = points.filter(
      (point) => round === rounds || crowded.has(point) || numbers.has(point),
    );
    if (numbered.length > mostNumbers) return { labels: named, numbers: new Map() };
    numbers = new Map(numbered.map((point, index) => [point, index + 1]));
    labels = place(numbers);
  }
  return { labels, numbers };
}
