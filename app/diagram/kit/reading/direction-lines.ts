import { lineEndAt } from './lexer-routines';

interface Phrase {
  /** Which of the directions it names. */
  readonly direction: number;
  readonly start: number;
  readonly end: number;
  readonly lineStart: number;
}

/**
 * Finds direction statements. Several languages take the whole rest of a line for one as soon as it holds the word
 * "direction" and one of the `directions` after it, whatever else stands there. In quotes and behind a colon they are text.
 */
export class DirectionLines {
  private readonly phrases: readonly Phrase[];
  private next = 0;

  constructor(
    private readonly text: string,
    directions: readonly string[],
    ignoreCase = false,
  ) {
    this.phrases = findPhrases(text, directions, ignoreCase);
  }

  /**
   * The statement that runs from `at` to the end of its line: the number of its direction, and its end. The places
   * asked for may only grow.
   */
  from(at: number): { readonly direction: number; readonly end: number } | undefined {
    while ((this.phrases[this.next]?.start ?? Infinity) < at) this.next++;
    let found: Phrase | undefined;
    for (let index = this.next; index < this.phrases.length; index++) {
      const phrase = this.phrases[index];
      if (!phrase || phrase.lineStart > at) break;
      // A line is searched for one direction after the other; the last phrase of the first one found counts.
      if (!found || phrase.direction <= found.direction) found = phrase;
    }
    return found && { direction: found.direction, end: lineEndAt(this.text, found.end) };
  }
}

function findPhrases(text: string, directions: readonly string[], ignoreCase: boolean): Phrase[] {
  const names = directions.map((name) => name.toLowerCase());
  const pattern = new RegExp(
    `[\\n\\r\\u2028\\u2029";]|:+|direction(?=(\\s+)(${directions.join('|')}))`,
    ignoreCase ? 'gi' : 'g',
  );
  const phrases: Phrase[] = [];
  let lineStart = 0;
  let isQuoted = false;
  let isLabel = false;
  for (const { 0: found, 1: blanks = '', 2: name, index } of text.matchAll(pattern)) {
    if (name !== undefined) {
      if (isQuoted || isLabel) continue;
      const end = index + found.length + blanks.length + name.length;
      const direction = names.indexOf(name.toLowerCase());
      phrases.push({ direction, start: index, end, lineStart });
    } else if (found === '"') {
      isQuoted = !isQuoted;
    } else if (found.startsWith(':')) {
      // Several colons lead to the name of a class.
      isLabel ||= found === ':';
    } else if (found === ';') {
      isLabel &&= isQuoted;
    } else {
      lineStart = index + 1;
      isQuoted = isLabel = false;
    }
  }
  return phrases;
}
