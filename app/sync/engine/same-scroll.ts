import { decodeUtf8 } from '~/base/bytes';

const wordsOf = (bytes: Uint8Array): ReadonlySet<string> =>
  new Set(decodeUtf8(bytes).text.match(/\S+/g));

/** How much of a scroll's words a text has, from 0 to 1. */
function keptShare(before: Uint8Array | null, text: Uint8Array): number {
  const words = wordsOf(before ?? new Uint8Array());
  const others = wordsOf(text);
  const kept = [...words].filter((word) => others.has(word));
  return words.size === 0 ? 1 : kept.length / words.size;
}

/** Whether a scroll may have become this text: another one may have been begun under its name. */
export const mayHaveBecome = (before: Uint8Array | null, text: Uint8Array): boolean =>
  keptShare(before, text) >= 0.5;
