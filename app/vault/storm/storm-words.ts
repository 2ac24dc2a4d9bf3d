/** Every word begins with the letter of the vault that it was written in. */
export type Letter = 'a' | 'b';

/** The words of a text, and the ticks of its quests: "a7" and "[x] a7". */
const wordsIn = (text: string): readonly string[] =>
  (text.match(/(?:\[x\] )?[ab]\d+/g) ?? []).flatMap((word) =>
    word.startsWith('[') ? [word, word.slice(4)] : [word],
  );

/** Keeps account of what was written and has to be in its vault in the end, wherever it lies there. */
export class StormWords {
  readonly #kept = new Set<string>();
  #last = 100;

  next(letter: Letter): string {
    return `${letter}${++this.#last}`;
  }

  has(word: string): boolean {
    return this.#kept.has(word);
  }

  keep(text: string): void {
    for (const word of wordsIn(text)) this.#kept.add(word);
  }

  /** Somebody took the text away on purpose. */
  release(text: string): void {
    for (const word of wordsIn(text)) {
      this.#kept.delete(word);
      this.#kept.delete(`[x] ${word}`);
    }
  }

  /** The change was refused, or its place was gone. */
  releaseTick(tick: string): void {
    this.#kept.delete(tick);
  }

  /** Typing that never reached the storage goes with the page, or when the user lets it go. */
  releaseMissing(letter: Letter, stored: string): void {
    for (const word of this.#missing(letter, stored)) this.#kept.delete(word);
  }

  /** What is wrong with a vault that holds this. */
  faults(letter: Letter, stored: string): readonly string[] {
    const strangers = wordsIn(stored).filter((word) => !word.includes(letter));
    return [
      ...this.#missing(letter, stored).map((word) => `${word} is lost`),
      ...strangers.map((word) => `${word} is in the vault ${letter}`),
    ];
  }

  #missing(letter: Letter, stored: string): readonly string[] {
    const found = new Set(wordsIn(stored));
    return [...this.#kept].filter((word) => word.includes(letter) && !found.has(word));
  }
}
