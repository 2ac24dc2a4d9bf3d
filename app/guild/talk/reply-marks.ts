import { isMood, type Mood } from '../heart/moods';
import { isJapaneseText } from '../voice/speech-text';

/** A reply as it may be shown, and what its marks said. */
export interface Reply {
  readonly text: string;
  readonly mood?: Mood;
  /** How the Japanese voice reads it. */
  readonly speech?: string;
  /** The servant answered nothing yet: it wants to remember this first. */
  readonly recall?: string;
}

/** Some models put it in bold or in other brackets, or forget to close it: "[기분:happy 안녕". */
const moodMark =
  /\*{0,2}[[［【]\s*(?:기분|mood)\s*[:：](?:([^\]］】\n]*)[\]］】]\*{0,2}|\s*([a-z]+)(?=\s+[가-힣]))[ \t]*/gi;
/** Some models write it so. In the middle of a reply it may be meant to be read. */
const round = '\\(\\s*(?:기분|mood)\\s*[:：]([^)\\n]*)\\)[ \\t]*';
const roundMoodMark = new RegExp(`^\\s*${round}|${round}(?=\\s*(?:$|\\[읽기))`, 'gi');
const begunMoodMark =
  /(?:\*{0,2}[[［【]\s*(?:mo{0,2}|(?:기분|mood)[^\]］】\n]*)|\(\s*(?:기|mo{0,2}|(?:기분|mood)[^)\n]*))$/i;
const memoryTag = /\[\s*기억\s*[:：][^\]\n]*\]|\[\s*기(?:억[^\]\n]*)?$/g;
const recallMark = /\[\s*떠올리기\s*[:：]([^\]\n]*)\]/g;
const begunRecallMark = /\[\s*떠(?:올(?:리(?:기[^\]\n]*)?)?)?$/;
const readingMark = '[읽기]';
const begunReadingMark = /\[(?:읽기?)?$/;

/** Reads the marks of a reply, which may still be on its way: what may become a mark isn't shown. */
export function parseReply(raw: string): Reply {
  const names: string[] = [];
  const takeOut = (_mark: string, name?: string, last?: string) => {
    names.push((name ?? last ?? '').trim().toLowerCase());
    return '';
  };
  const rest = raw
    .replace(moodMark, takeOut)
    .replace(roundMoodMark, takeOut)
    .replace(begunMoodMark, '');
  const named = names.find(isMood);
  const mood = named && { mood: named };
  const recall = Array.from(rest.matchAll(recallMark), ([, phrase = '']) => phrase.trim()).find(
    (phrase) => phrase !== '',
  );
  if (recall !== undefined) return { text: '', recall, ...mood };
  const text = [memoryTag, recallMark, begunRecallMark]
    .reduce((left, tag) => left.replace(tag, ''), rest)
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  const at = text.lastIndexOf(readingMark);
  if (at < 0) return { text: withoutEmoji(text.replace(begunReadingMark, '').trimEnd()), ...mood };
  const shown = text.slice(0, at).trimEnd();
  const speech = text.slice(at + readingMark.length).trim();
  return { text: withoutEmoji(shown), ...(isReadingOf(speech, shown) && { speech }), ...mood };
}

const spokenLength = (text: string): number => text.replace(/[\s*\-•·。、！？!?.,…~]/g, '').length;

/** Models like to read only the beginning, or in Korean. */
function isReadingOf(speech: string, shown: string): boolean {
  const length = spokenLength(shown);
  return isJapaneseText(speech) && (length < 30 || spokenLength(speech) >= 0.45 * length);
}

const emoji = /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\ufe0f|\u200d/gu;

function withoutEmoji(text: string): string {
  const plain = text.replace(emoji, '');
  if (plain === text) return text;
  return plain
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t]+(?=[.,!?…~])/g, '')
    .trim();
}
