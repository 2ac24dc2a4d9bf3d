import { countShared } from '../words/likeness';

/** Checks of lines that nobody asked for: they must not repeat themselves, speak to a crowd or invent. */

const stopWords = new Set(
  (
    '그래서 그런데 근데 진짜 정말 정말이지 오늘 지금 그냥 이거 그거 저거 우리 너무 조금 아니 그럼 역시 그리도 ' +
    '어찌 이토록 그토록 참으로 하아 아아 사용자 시청자 여러분'
  ).split(' '),
);
const stopStems = new Set(
  (
    '궁금 생각 느껴 느낌 기분 모르 그렇 이렇 저렇 어떻 어떤 무슨 혹시 문득 가끔 요즘 벌써 마치 정도 그대 ' +
    '본인'
  ).split(' '),
);
const timeWords = new Set(
  (
    '아까 아까는 전에 예전에 저번에 지난번 지난번에 방금 그때 어제 분명 분명히 그런 이런 저런 그것 이것 ' +
    '언젠가'
  ).split(' '),
);
const verbEnding = /[요다까지네고며서죠군데니자라나여세]$/;

/** Also with one more letter, as a particle. */
const isStopWord = (word: string): boolean =>
  stopWords.has(word) || stopWords.has(word.slice(0, -1));

const stemOf = (word: string): string => word.slice(0, 2);

const wordsOf = (text: string, length = 2): readonly string[] =>
  (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => word.length >= length);

const stemsOfWords = (words: readonly string[]): ReadonlySet<string> =>
  new Set(
    words
      .filter((word) => !isStopWord(word) && !verbEnding.test(word) && !stopStems.has(stemOf(word)))
      .map(stemOf),
  );

/** What a line is about: its nouns, each by its first two letters. */
export const contentStems = (text: string): ReadonlySet<string> => stemsOfWords(wordsOf(text));

/** The same without words of two letters. */
const longStems = (text: string): ReadonlySet<string> => stemsOfWords(wordsOf(text, 3));

const personaStems = (persona: string): ReadonlySet<string> =>
  new Set(wordsOf(persona).map(stemOf));

/**
 * What a text speaks of once more, although at least two of the last five `recent` texts did. What belongs to
 * the servant's character, its `persona`, may come up again and again.
 */
export function overusedStems(
  text: string,
  recent: readonly string[],
  persona = '',
): readonly string[] {
  const before = recent.slice(-5).map(longStems);
  const own = personaStems(persona);
  return [...longStems(text)].filter(
    (stem) => !own.has(stem) && before.filter((stems) => stems.has(stem)).length >= 2,
  );
}

const audience = /여러분|시청자|그대들|너희|구독|채팅창?|방송\s*[을에중켜끄]|팔로우|좋아요\s*눌/;

/** Whether a line speaks to a crowd. Only one person listens. */
export const addressesAudience = (text: string): boolean => audience.test(text);

/** A mark that ends something. Not those of "2.5" and "1,000". */
const endMark = '(?:(?<!\\d)[M]|[M](?!\\d))';
const marked = (marks: string) => endMark.replaceAll('M', marks);
const clauseEnd = new RegExp(`${marked(',.!?。！？…~')}|\\n`);
const sentenceEnd = new RegExp(`(?<=[^.!?。！？…~])${marked('.!?。！？…~')}+`, 'g');

const saidWords =
  /말씀\s*하[셨신시]|(?:말|얘기|이야기)\s*(?:했|하셨|하신|(?:한|하던)(?![가-힣]))|라고\s*(?:했|하셨|하신|한(?![가-힣]))/g;

/**
 * Whether a line says that the user said something of which nothing is to be found in the `known` texts. What
 * belongs to the servant's character may stand in it.
 */
export function claimsUserSaid(text: string, known: readonly string[], persona = ''): boolean {
  const line = text.toLowerCase();
  const heard = known.join('\n').toLowerCase();
  const own = personaStems(persona);
  return Array.from(line.matchAll(saidWords)).some(({ index }) => {
    const clause = line.slice(0, index).split(clauseEnd).at(-1) ?? '';
    const stems = wordsOf(clause)
      .filter((word) => !timeWords.has(word) && !isStopWord(word))
      .map(stemOf)
      .filter((stem) => !own.has(stem) && !stopStems.has(stem));
    return stems.filter((stem) => !heard.includes(stem)).length > stems.length / 2;
  });
}

const quoted = /['"‘’“”「」『』]([^'"‘’“”「」『』\n]+)['"‘’“”「」『』]/g;
const longestQuote = 24;

/** Whether a line quotes words of which none is to be found in the `known` texts. */
export function inventsQuote(text: string, known: readonly string[]): boolean {
  const heard = known.join('').toLowerCase().replace(/\s/g, '');
  return Array.from(text.matchAll(quoted)).some(([, quote = '']) => {
    const stems = wordsOf(quote)
      .map(stemOf)
      .filter((stem) => !stopStems.has(stem));
    const isShort = quote.length <= longestQuote;
    return isShort && stems.length > 0 && stems.every((stem) => !heard.includes(stem));
  });
}

const opener = /^\s*["'“]?\s*([가-힣]{1,4})[~…!.?]*\s*[,，.!?…~]+\s*/;

/** The short interjections with which a line opens, at most two: "음, 그래, …". */
function openersOf(text: string): readonly { readonly word: string; readonly end: number }[] {
  const [first = '', word] = opener.exec(text) ?? [];
  if (word === undefined) return [];
  const [second = '', next] = opener.exec(text.slice(first.length)) ?? [];
  return [
    { word, end: first.length },
    ...(next === undefined ? [] : [{ word: next, end: first.length + second.length }]),
  ];
}

/** A line without its opening interjections, when one of the last three lines began with the same. */
export function trimRepeatedOpener(text: string, recent: readonly string[]): string {
  const openers = openersOf(text);
  const used = new Set(recent.slice(-3).flatMap((line) => openersOf(line).map(({ word }) => word)));
  if (!openers[0] || !used.has(openers[0].word)) return text;
  const cut = openers.findLast(({ end }) => text.length - end >= 8);
  return cut ? text.slice(cut.end) : text;
}

/** The first sentences of a line. */
export function limitSentences(text: string, count: number): string {
  const last = Array.from(text.matchAll(sentenceEnd))[count - 1];
  return (last ? text.slice(0, last.index + last[0].length) : text).trim();
}

/** The item that shares the most words with a text; null when none shares any. */
export function bestStemMatch<Item extends { readonly text: string }>(
  text: string,
  items: readonly Item[],
): Item | null {
  const stems = contentStems(text);
  let best: Item | null = null;
  let most = 0;
  for (const item of items) {
    const shared = countShared(contentStems(item.text), stems);
    if (shared > most) [best, most] = [item, shared];
  }
  return best;
}

/** The items that are about the same thing as one of them, itself included. */
export function memoryCluster<Item extends { readonly text: string }>(
  item: Item,
  items: readonly Item[],
): readonly Item[] {
  const stems = new Map([item, ...items].map((one) => [one, contentStems(one.text)]));
  const counts = new Map<string, number>();
  for (const one of items) {
    for (const stem of stems.get(one) ?? []) counts.set(stem, (counts.get(stem) ?? 0) + 1);
  }
  const common = Math.max(3, items.length / 10);
  const telling = (one: Item) =>
    new Set([...(stems.get(one) ?? [])].filter((stem) => (counts.get(stem) ?? 0) <= common));
  const own = telling(item);
  return items.filter((other) => {
    if (other === item) return true;
    const others = telling(other);
    const shared = countShared(own, others);
    return shared >= 3 && 3 * shared >= Math.min(own.size, others.size);
  });
}
