const hangul = /[\u1100-\u11ff\u3130-\u318f\ua960-\ua97f\uac00-\ud7af\ud7b0-\ud7ff]/;
const japanese = /[\u3040-\u30ff\u3400-\u9fff]/;

/** Whether a Japanese voice can read the text. */
export const isJapaneseText = (text: string): boolean => !hangul.test(text) && japanese.test(text);

/** What Markdown is for the ear, in the order in which it is taken out. */
const unread: readonly (readonly [marks: RegExp, heard: string])[] = [
  [/```[^]*?```/g, ' '],
  [/~~~[^]*?~~~/g, ' '],
  [/^(?: {4}|\t).*$/gm, ' '],
  [/!?\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/(?:https?:\/\/|www\.)[^\s<>"')\]]+/gi, ' '],
  [/`([^`]*)`/g, '$1'],
  [/^#{1,6}[ \t]+/gm, ''],
  [/^(?:>+ ?)+/gm, ''],
  [/^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/gm, ' '],
  [/^[ \t]*(?:[-*+]|\d+[.)])[ \t]+/gm, ''],
  [/(\*{3}|_{3})(.+?)\1/g, '$2'],
  [/(\*{2}|_{2})(.+?)\1/g, '$2'],
  [/([*_])(.+?)\1/g, '$2'],
  [/~~(.+?)~~/g, '$1'],
  [/^[ \t|]*:?-{3,}:?(?:[ \t|]+:?-{3,}:?)*[ \t|]*$/gm, ' '],
  [/^[ \t]*\||\|[ \t]*$/gm, ''],
  [/[|#*_`]/g, ' '],
  [/[ \t]+/g, ' '],
];

/** A Markdown text as it is read aloud, with a line for each paragraph. */
export const speechText = (markdown: string): string =>
  unread
    .reduce((text, [marks, heard]) => text.replace(marks, heard), markdown.replace(/\r\n?/g, '\n'))
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .join('\n');

/** The same on one line, as voices read it. */
export const speakableText = (markdown: string): string =>
  speechText(markdown).replaceAll('\n', ' ');

/** Words with the marks that end them, or marks alone. The dot of "3.5" ends nothing. */
const sentences =
  /(?:[^。！？!?….\n]|\.(?=\S))+(?:[。！？!?…]+[」』）)]*|\.)?|[。！？!?…]+[」』）)]*/g;

const trimmed = (texts: readonly string[]): readonly string[] =>
  texts.map((text) => text.trim()).filter((text) => text !== '');

/** The sentences of a text for the voice. Those of replies are counted by `replySentences`. */
export const splitSentences = (text: string): readonly string[] =>
  trimmed(text.match(sentences) ?? []);

/** The same in pieces of at most `limit` characters, cut after commas where there are some. */
export function splitLongSentences(text: string, limit: number): readonly string[] {
  const runs = new RegExp(`.{1,${limit}}`, 'gsu');
  const fits = (piece: string) => piece.length <= limit;
  return splitSentences(text).flatMap((sentence) => {
    if (fits(sentence)) return [sentence];
    const clauses = sentence.split(/(?<=[、，,])(?!\d)/);
    return trimmed(
      clauses.flatMap((clause) => (fits(clause) ? [clause] : clause.match(runs)) ?? []),
    );
  });
}

const longestPiece = 120;

/** Joins each piece to the one before it where the two `belong` together. */
function joinPieces(
  text: string,
  belong: (before: string, joined: string, count: number) => boolean,
): readonly string[] {
  const pieces: string[] = [];
  for (const piece of splitLongSentences(text, longestPiece)) {
    const before = pieces.at(-1) ?? '';
    const joined = `${before}${japanese.test(before) ? '' : ' '}${piece}`;
    const isJoined = before !== '' && belong(before, joined, pieces.length);
    if (isJoined) pieces.pop();
    pieces.push(isJoined ? joined : piece);
  }
  return pieces;
}

/** Pieces for a voice whose text is shown at once: a short one, so that it begins soon, then long ones. */
export const bubblePieces = (text: string): readonly string[] =>
  joinPieces(text, (_, joined, count) => joined.length <= (count === 1 ? 40 : longestPiece));

/** Pieces for a voice with captions: each sentence by itself, but for scraps. */
export const captionPieces = (text: string): readonly string[] =>
  joinPieces(text, (before) => before.length < 6);
