import { decodeUtf8 } from '~/base/bytes';

export const wordsOf = (bytes: Uint8Array | null): ReadonlySet<string> =>
  new Set(bytes ? decodeUtf8(bytes).text.match(/\S+/g) : []);

/** How many of a scroll's words another one has; 0 unless it has most of them, and so may be what became of it. */
export function keptWords(words: ReadonlySet<string>, others: ReadonlySet<string>): number {
  const kept = [...words].filter((word) => others.has(word)).length;
  return kept * 2 > words.size ? kept : 0;
}
