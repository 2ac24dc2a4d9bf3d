import { letterCount } from '../words/blanks';
import { countShared, letterPairs } from '../words/likeness';
import { isQuestion, replySentences } from '../words/sentences';

/** "고양이라니, …": takes up what the user said before it says anything. */
const echoOpener = /^\s*([^.!?,…~\n]{1,12}?)(?:이라니|[라다냐자]니|[다라]고요?)\s*[,.!?…~]+\s*/;
/** "고양이? …" */
const questionEcho = /^\s*([^.!?？…~\n]{1,14})[?？]+[!~]?\s*/;
const afterEcho = /^(?:(?:이라니|[라다]니|[라다]고)(?=[\s,.!?…~]))?[\s,.!?…~]*/;
/** "우와! …" */
const interjection = /^\s*([가-힣]{1,4})[~…!.?]*\s*[,，.!?…~]+\s*/;

const isEnough = (rest: string): boolean => letterCount(rest) >= 12;

/** Whether the beginning of a reply should wait: it may turn out to be an echo that is taken away. */
export function holdBack(text: string): boolean {
  const begun = text.trimStart();
  if (begun === '') return false;
  if (begun.length <= 16 && !/[,.!?…~\n]/.test(begun)) return true;
  return [echoOpener, questionEcho, interjection].some((opener) => {
    const [opening] = opener.exec(begun) ?? [];
    return opening !== undefined && !isEnough(begun.slice(opening.length));
  });
}

const wordBeginnings = (text: string): ReadonlySet<string> =>
  new Set(Array.from(text.matchAll(/[가-힣A-Za-z0-9]{2,}/g), ([word]) => word.slice(0, 2)));

const plainPairs = (text: string) => letterPairs(text.replace(/[^가-힣A-Za-z0-9]/g, ''));

const openingWord = (reply: string): string | undefined => interjection.exec(reply)?.[1];

/** The reply without an opening that only repeats the user, or how the last replies began. */
export function stripEcho(
  reply: string,
  message: string,
  recentReplies: readonly string[],
): string {
  let text = reply;
  /** Takes away what stands at the beginning, unless nearly nothing would be left. */
  const drop = (length: number): boolean => {
    const rest = text.slice(length);
    const isDropped = length > 0 && isEnough(rest);
    if (isDropped) text = rest;
    return isDropped;
  };

  const said = message.trim();
  const begun = text.trimStart();
  if (said.length >= 4 && begun.startsWith(said)) {
    drop(text.length - begun.slice(said.length).replace(/^[\s,.!?…~]+/, '').length);
  }

  const [echo = '', echoed = ''] = echoOpener.exec(text) ?? [];
  const repeats = countShared(wordBeginnings(echoed), wordBeginnings(said)) > 0;
  if (repeats && drop(echo.length)) drop(interjection.exec(text)?.[0].length ?? 0);

  const [question = '', asked = ''] = questionEcho.exec(text) ?? [];
  const pairs = plainPairs(asked.split(',').at(-1) ?? '');
  if (pairs.size > 0 && countShared(pairs, plainPairs(said)) >= pairs.size / 2) {
    const rest = text.slice(question.length);
    drop(text.length - rest.replace(afterEcho, '').length);
  }

  const word = openingWord(text);
  if (word !== undefined && recentReplies.some((recent) => openingWord(recent) === word)) {
    drop(interjection.exec(text)?.[0].length ?? 0);
  }
  return text;
}

/** What stands before the colon of a line: "**아리**: 응", "비밀번호: 1234", but not "3:30". */
const lineLabel = /^[\s*]*([^\s*:：][^*:：\n]*?)[\s*]*[:：](?![\d/])\**\s*/gm;

/**
 * The reply without what small models add, as their prompt shows a talk: the servant's name, and what the user says next.
 * In a list or a play, which names others too, the user's line stays.
 */
export function ownWords(reply: string, name: string): string {
  const labels = Array.from(reply.matchAll(lineLabel));
  const [first] = labels;
  const start = first?.index === 0 && first[1] === name ? first[0].length : 0;
  const isTalk = labels.every(([, label]) => label === name || label === '사용자');
  const next = labels.find(({ 1: label, index }) => isTalk && index > 0 && label === '사용자');
  return reply.slice(start, next?.index).trimEnd();
}

const begunUserLine = /\n[\s*]*(?:사(?:용(?:자[\s*]*)?)?)?$/;

/** A reply that still arrives, without a last line that may become the user's: it would show, and go. */
export const withoutBegunLine = (arrived: string): string => arrived.replace(begunUserLine, '');

const listLine = /^\s*(?:\d+\.|[-*•])\s/;

/** The first sentences of a reply. A question that follows closely takes the place of the last one. */
export function trimReply(
  text: string,
  limit: number,
): { readonly text: string; readonly over: boolean } {
  const sentences = replySentences(text);
  if (sentences.length <= limit) return { text, over: false };
  const kept = sentences.slice(0, limit);
  const isTalk = !sentences.some((sentence) => listLine.test(sentence));
  const question =
    isTalk && limit >= 2 && !kept.some(isQuestion)
      ? sentences.slice(limit, limit + 2).find(isQuestion)
      : undefined;
  if (question !== undefined) kept.splice(-1, 1, ` ${question.trimStart()}`);
  return { text: kept.join('').trim(), over: true };
}
