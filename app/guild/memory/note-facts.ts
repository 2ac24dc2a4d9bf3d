import { indexEntries } from '~/vault/note-index/note-index';

import { countShared, stemSet } from '../words/likeness';
import { zScore } from '../words/robust-stats';
import { recallBase, recallReach, type Scores } from './recall-rank';
import type { RecallItem } from './recall-sync';

/** Something that the user wrote into a scroll as a fact, or as heard from somebody. */
interface NoteFact extends RecallItem {
  readonly kind: 'fact' | 'heard';
}

const mostFacts = 400;

/** Keeps its value for good: shells know texts by it. */
function textHash(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index++) {
    hash = (Math.imul(hash, 33) + text.charCodeAt(index)) | 0;
  }
  return (hash >>> 0).toString(36);
}

/** What the vault's scrolls tell, each once and facts first. Hidden folders are left out. */
export function noteFacts(): readonly NoteFact[] {
  const facts = new Map<string, NoteFact>();
  for (const kind of ['fact', 'heard'] as const) {
    for (const [path, { vesks }] of indexEntries()) {
      if (vesks.length === 0 || /(?:^|\/)\./.test(path)) continue;
      for (const line of vesks) {
        const text = line.title.trim().slice(0, 400);
        if (line.kind !== kind || text === '') continue;
        const id = `vesk:${kind}:${textHash(text)}`;
        if (!facts.has(id)) facts.set(id, { id, kind, text });
        if (facts.size === mostFacts) return [...facts.values()];
      }
    }
  }
  return [...facts.values()];
}

/** A fact as a prompt tells it. */
export const noteFactLine = ({ kind, text }: NoteFact): string =>
  kind === 'fact' ? `볼트에 적힌 사실: ${text}` : `볼트에 적어 둔 말: "${text}"`;

/** The two facts that are nearest to a message. Without scores, shared words decide. */
export function pickNoteFacts(
  facts: readonly NoteFact[],
  message: string,
  scores: Scores,
): readonly NoteFact[] {
  if (message.trim() === '') return [];
  const base = recallBase(scores);
  const asked = stemSet(message);
  const nearnessOf = ({ id, text }: NoteFact) =>
    base ? zScore(scores.get(id) ?? -Infinity, base) : countShared(stemSet(text), asked);
  const least = base ? recallReach.auto.leastScore : 2;
  return facts
    .map((fact) => ({ fact, near: nearnessOf(fact) }))
    .filter(({ near }) => near >= least)
    .toSorted((a, b) => b.near - a.near)
    .slice(0, 2)
    .map(({ fact }) => fact);
}
