/** The nearest of 1, 2, 5 and 10 to a number from 1 to 10, as ratios go: the steps of an axis are these, times a power of ten. */
export const niceFactor = (mantissa: number): 1 | 2 | 5 | 10 =>
  mantissa >= Math.sqrt(50) ? 10 : mantissa >= Math.sqrt(10) ? 5 : mantissa >= Math.SQRT2 ? 2 : 1;
