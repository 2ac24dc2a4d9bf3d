import type { ServantRecord } from '../people/servant-record';

/** What the servants of a room know of each other. */
export type MemberCard = Pick<ServantRecord, 'id' | 'name' | 'epithet' | 'aliases'>;

const sentenceEnd = /\n|(?<=[.!?…~])\s+/;
const letter = /[가-힣a-z]/;
const endsInLetter = /[가-힣a-z]$/;
/** What follows the name of somebody who is called: "민수야 …", "민수 님, …", "민수!" */
const callingEnd = /^(?:\s?(?:아|야|님|씨|쨩|양))?\s*[,~!]|^[아야](?![\p{L}\p{N}])/u;

/** Where a name stands that isn't a part of another word: there is no 아리 in "항아리". */
function findName(sentence: string, name: string): number {
  let at = sentence.indexOf(name);
  while (at > 0 && endsInLetter.test(sentence.slice(0, at))) at = sentence.indexOf(name, at + 1);
  return at;
}

/** Whether a sentence speaks to the bearer of a name: it begins with a call, or it is a question that names it. */
function callsByName(sentence: string, name: string): boolean {
  const at = findName(sentence, name);
  if (at < 0) return false;
  const isCalled = !letter.test(sentence.slice(0, at));
  return /[?？]$/.test(sentence) || (isCalled && callingEnd.test(sentence.slice(at + name.length)));
}

/** The ids of the servants that a line calls by their names. Nobody calls itself. */
export function addressedServants(
  text: string,
  members: readonly MemberCard[],
  speakerId: string,
): readonly string[] {
  const sentences = text
    .toLowerCase()
    .split(sentenceEnd)
    .map((sentence) => sentence.trim());
  const isCalled = ({ id, name, aliases }: MemberCard) =>
    id !== speakerId &&
    [name, ...aliases]
      .map((one) => one.trim().toLowerCase())
      .some((one) => one !== '' && sentences.some((sentence) => callsByName(sentence, one)));
  return members.filter(isCalled).map(({ id }) => id);
}
