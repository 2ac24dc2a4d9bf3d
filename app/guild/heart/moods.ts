/** Pleasure, arousal and dominance, each from -1 to 1. */
export type FeelingVector = readonly [pleasure: number, arousal: number, dominance: number];

/** The moods that a reply may name, in the order in which servants are told them. */
export const moodVectors = {
  neutral: [0, 0, 0],
  happy: [0.4, 0.2, 0.1],
  excited: [0.5, 0.6, 0.3],
  sad: [-0.4, -0.2, -0.5],
  angry: [-0.5, 0.6, 0.3],
  surprised: [0.2, 0.6, -0.1],
  shy: [0.2, 0.3, -0.5],
  smug: [0.4, 0.2, 0.6],
  flustered: [-0.2, 0.6, -0.4],
} as const satisfies Readonly<Record<string, FeelingVector>>;

export type Mood = keyof typeof moodVectors;

export const isMood = (name: unknown): name is Mood =>
  typeof name === 'string' && Object.hasOwn(moodVectors, name);

/** Null for a name that is no mood. */
export const moodVector = (name: string): FeelingVector | null =>
  isMood(name) ? moodVectors[name] : null;
