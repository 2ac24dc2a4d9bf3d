import { decodeUtf8 } from '~/base/bytes';

const wordsOf = (text: Uint8Array | null): ReadonlySet<string> =>
  new Set(text && decodeUtf8(text).text.match(/\S+/g));

/** Whether a scroll may have become this text, which has half of its words: another one may have been begun under its name. */
export function mayHaveBecome(before: Uint8Array | null, text: Uint8Array): boolean {
  const words = wordsOf(before);
  const others = wordsOf(text);
  return [...words].filter((word) => others.has(word)).length >= words.size / 2;
}
