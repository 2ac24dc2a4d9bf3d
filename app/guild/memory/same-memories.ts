import { foldSpaces } from '../words/blanks';
import { memoryStems, sameFact, sameQuote } from '../words/memory-stems';
import type { Memory } from './memory-record';

/** Two memories that tell the same: in like words, or taken from the same words of the user's. */
interface SameMemories {
  readonly one: Memory;
  readonly other: Memory;
  readonly why: 'same' | 'quote';
}

/**
 * The pairs of memories of one servant that tell the same, in the order of the list. Not each is compared with
 * each: of two that tell the same, one names nothing that the other doesn't, or both have the same quote.
 */
export function sameMemories(memories: readonly Memory[]): readonly SameMemories[] {
  const stems = memories.map(({ text }) => memoryStems(text));
  const byStem = new Map<string, number[]>();
  const byQuote = new Map<string, number[]>();
  for (const [place, { quote }] of memories.entries()) {
    for (const stem of stems[place] ?? []) enter(byStem, stem, place);
    if (quote !== undefined) enter(byQuote, foldSpaces(quote), place);
  }
  const count = memories.length;
  const all = [...memories.keys()];
  /** Each pair as one number, so that it is there once. */
  const likely = new Set<number>();
  for (const [place, { quote }] of memories.entries()) {
    const own = [...(stems[place] ?? [])];
    const rarest = own
      .map((stem) => byStem.get(stem) ?? [])
      .reduce<readonly number[]>((few, group) => (group.length < few.length ? group : few), all);
    const naming = rarest.filter((other) => own.every((stem) => stems[other]?.has(stem)));
    const quoting = quote === undefined ? [] : (byQuote.get(foldSpaces(quote)) ?? []);
    for (const other of [...naming, ...quoting]) {
      if (other !== place) likely.add(Math.min(place, other) * count + Math.max(place, other));
    }
  }
  return [...likely]
    .toSorted((a, b) => a - b)
    .flatMap((pair): readonly SameMemories[] => {
      const one = memories[Math.floor(pair / count)];
      const other = memories[pair % count];
      if (!one || !other || one.owner !== other.owner) return [];
      if (sameFact(one.text, other.text)) return [{ one, other, why: 'same' }];
      return sameQuote(one, other) ? [{ one, other, why: 'quote' }] : [];
    });
}

function enter(groups: Map<string, number[]>, key: string, place: number): void {
  const group = groups.get(key);
  if (group) group.push(place);
  else groups.set(key, [place]);
}
