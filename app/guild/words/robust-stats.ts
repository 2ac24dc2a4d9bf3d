/** The least deviation that counts: what scores of unrelated texts differ by. */
const leastDeviation = 0.0133;

export interface RobustStats {
  readonly median: number;
  readonly sd: number;
}

/** Where most of the values lie, whatever a few stray ones do; null for fewer than five. */
export function robustStats(values: ArrayLike<number>): RobustStats | null {
  const known = finiteOnes(values);
  const median = upperMiddle(known);
  const deviation = upperMiddle(known.map((value) => Math.abs(value - median)));
  return known.length < 5 ? null : { median, sd: Math.max(leastDeviation, 1.4826 * deviation) };
}

/** A copy. Plain loops, here and below: millions of pairs of memories are judged by them. */
function finiteOnes(values: ArrayLike<number>): Float64Array {
  const all = new Float64Array(values);
  let count = 0;
  for (let place = 0; place < all.length; place++) {
    const value = all[place] ?? NaN;
    if (Number.isFinite(value)) all[count++] = value;
  }
  return all.subarray(0, count);
}

/** The value in the middle if they were sorted. Only the part around it is put in order, in the list itself. */
function upperMiddle(values: Float64Array): number {
  const at = (place: number) => values[place] ?? 0;
  const middle = Math.floor(values.length / 2);
  let from = 0;
  let to = values.length - 1;
  while (from < to) {
    const pivot = at(middle);
    let low = from;
    let high = to;
    while (low <= high) {
      while (at(low) < pivot) low++;
      while (at(high) > pivot) high--;
      if (low > high) break;
      [values[low], values[high]] = [at(high), at(low)];
      low++;
      high--;
    }
    if (high < middle) from = low;
    if (low > middle) to = high;
  }
  return at(middle);
}

/** How far a value lies above the median, in deviations. */
export const zScore = (value: number, { median, sd }: RobustStats): number => (value - median) / sd;

/** A plain difference of scores as one of z-scores, so that it can be compared with them. */
export const inZUnits = (margin: number): number => margin / leastDeviation;
