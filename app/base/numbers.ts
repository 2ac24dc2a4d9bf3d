/** The value, or the end of the range that it lies beyond. Where the range is upside down, `least` holds. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.max(least, Math.min(value, most));
