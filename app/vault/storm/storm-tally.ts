/** Every word begins with the letter of the vault that it was written in. */
export const wordsIn = (text: string): readonly string[] => text.match(/[ab]\d+/g) ?? [];

export const isCopy = (place: string): boolean => place.includes('충돌');

/** The files in which each word stands, as often as it does. */
export function placesOf(
  files: ReadonlyMap<string, string>,
): ReadonlyMap<string, readonly string[]> {
  const places = new Map<string, string[]>();
  for (const [place, text] of files) {
    for (const word of wordsIn(text)) places.set(word, [...(places.get(word) ?? []), place]);
  }
  return places;
}

/** What became of all words that were written. */
interface StormTally {
  readonly words: number;
  readonly lost: number;
  /** They stand in conflict copies alone. */
  readonly inCopies: number;
  readonly twice: number;
}

export interface StormEnd {
  /** What is wrong. */
  readonly faults: readonly string[];
  readonly tally: StormTally;
}

export function tallyWords(files: ReadonlyMap<string, string>, lost: number): StormTally {
  const places = [...placesOf(files).values()];
  const times = places.map((all) => all.filter((place) => !isCopy(place)).length);
  return {
    words: times.length + lost,
    lost,
    inCopies: times.filter((count) => count === 0).length,
    twice: times.filter((count) => count > 1).length,
  };
}

/** Adds up what became of the words of several storms. */
export const addTally = (one: StormTally, other: StormTally): StormTally => ({
  words: one.words + other.words,
  lost: one.lost + other.lost,
  inCopies: one.inCopies + other.inCopies,
  twice: one.twice + other.twice,
});

export const noWords: StormTally = { words: 0, lost: 0, inCopies: 0, twice: 0 };
