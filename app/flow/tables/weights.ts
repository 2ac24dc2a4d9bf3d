/**
 * What a weighted draw chooses from. Whole-number keys come first, in ascending order: so JavaScript keeps
 * them, and so every song number gives the same song.
 */
export type Weights<Key extends string | number = string> = Readonly<Partial<Record<Key, number>>>;

/** The lowest and the highest value of a uniform draw. */
export type Range = readonly [low: number, high: number];
