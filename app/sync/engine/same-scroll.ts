import { decodeUtf8 } from '~/base/bytes';

const wordsOf = (bytes: Uint8Array): ReadonlySet<string> =>
  new Set(decodeUtf8(bytes).text.match(/\S+/g));

/** Whether a scroll may have become this text: another one may have been begun under its name. */
export function mayHaveBecome(before: Uint8Array | null, text: Uint8Array): boolean {
  const words = wordsOf(before ?? new Uint8Array());
  const others = wordsOf(text);
  return words.size === 0 || [...words].filter((word) => others.has(word)).length * 2 > words.size;
}
