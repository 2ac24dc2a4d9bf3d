import { isAsciiLetterCode, isSpaceCode, isWordCode } from '../../engine/character-tests';

/** The next line feed at or after `at`, or the end of the text. */
export const lineEndAt = (text: string, at: number): number => findOrEnd(text, '\n', at);

/** The next `wanted` at or after `at`, or the end of the text. */
export function findOrEnd(text: string, wanted: string, at: number): number {
  const found = text.indexOf(wanted, at);
  return found < 0 ? text.length : found;
}

/** The first place at or after `at` that holds no whitespace. */
export function skipSpaces(text: string, at: number): number {
  let end = at;
  while (isSpaceCode(text.charCodeAt(end))) end++;
  return end;
}

/** Where the match of a sticky pattern ends that begins at that place; -1 without one. */
export function matchEnd(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

/**
 * Finds where a run of such characters ends, and remembers it for the places in that run: thousands may be asked one by
 * one. For one text only.
 */
export function runEnds(belongs: (code: number) => boolean): (text: string, at: number) => number {
  let start = 0;
  let end = 0;
  return (text, at) => {
    if (at < start || at >= end) {
      start = end = at;
      while (belongs(text.charCodeAt(end))) end++;
    }
    return end;
  };
}

/** Whether the text spells `word`, given in lower case, in whatever letter case. */
export function matchesWordAt(text: string, at: number, word: string): boolean {
  for (let index = 0; index < word.length; index++) {
    const wanted = word.charCodeAt(index);
    const code = text.charCodeAt(at + index);
    if (code !== wanted && !(isAsciiLetterCode(wanted) && (code | 32) === wanted)) return false;
  }
  return true;
}

/** Whether `word` stands here by itself, written exactly so. */
export const standsAt = (text: string, at: number, word: string): boolean =>
  text.startsWith(word, at) && !isWordCode(text.charCodeAt(at + word.length));

/** Whether `word`, given in lower case, stands here by itself in whatever letter case. */
export const wordStandsAt = (text: string, at: number, word: string): boolean =>
  matchesWordAt(text, at, word) && !isWordCode(text.charCodeAt(at + word.length));

/**
 * Skips to the next token or line feed. A comment begins with "#", or with a "%" that is no "%{"; a run of whitespace
 * that doesn't begin with a line feed swallows those in it.
 */
export function skipBlanksAndComments(text: string, at: number): number {
  let end = at;
  while (end < text.length) {
    const char = text.charAt(end);
    if (char === '#' || (char === '%' && text.charAt(end + 1) !== '{')) end = lineEndAt(text, end);
    else if (char !== '\n' && isSpaceCode(text.charCodeAt(end))) end = skipSpaces(text, end);
    else break;
  }
  return end;
}
