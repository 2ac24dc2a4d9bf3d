/** The pairs of characters that stand side by side. */
export function letterPairs(text: string): ReadonlySet<string> {
  const pairs = new Set<string>();
  for (let index = 1; index < text.length; index++) pairs.add(text.slice(index - 1, index + 1));
  return pairs;
}

export function countShared<Item>(some: ReadonlySet<Item>, others: ReadonlySet<Item>): number {
  let count = 0;
  for (const item of some) if (others.has(item)) count++;
  return count;
}

const unread = /[\s"'.,!?。、！？~…「」]/g;

/** From 0 to 1, how much two texts read alike, whatever their spaces and punctuation. */
export function bigramSimilarity(a: string, b: string): number {
  const some = letterPairs(a.replace(unread, ''));
  const others = letterPairs(b.replace(unread, ''));
  if (some.size === 0 || others.size === 0) return a.trim() === b.trim() ? 1 : 0;
  const shared = countShared(some, others);
  return shared / (some.size + others.size - shared);
}

const words = /[\p{L}\p{N}]{2,}/gu;
const particle = /(?:이랑|랑|에서|으로|에게|한테|로|은|는|이|가|을|를|의|도|만|과|와)$/;
const emptyStems = new Set(
  (
    '보고 싶다 싶어 싶은 하고 해보 해서 궁금 가장 있는 있을 있게 같이 함께 오늘 이번 요즘 사용 조금 정말 ' +
    '어떤 어떻 무엇 뭔지 나도 나의 내가'
  ).split(' '),
);

/** The words of a text, each by its first two letters and without those that say nothing. */
export function stemSet(text: string): ReadonlySet<string> {
  const stems = new Set<string>();
  for (const [word] of text.toLowerCase().matchAll(words)) {
    const stem = (word.length > 2 ? word.replace(particle, '') : word).slice(0, 2);
    if (stem.length === 2 && !emptyStems.has(stem)) stems.add(stem);
  }
  return stems;
}

/** Whether two texts say much the same, in like or in other words. */
export function nearDuplicate(a: string, b: string): boolean {
  if (bigramSimilarity(a, b) >= 0.5) return true;
  const some = stemSet(a);
  const others = stemSet(b);
  const shared = countShared(some, others);
  return shared >= 3 && shared >= 0.6 * Math.min(some.size, others.size);
}
