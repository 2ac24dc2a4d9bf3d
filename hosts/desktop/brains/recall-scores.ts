import { setImmediate as nextTurn } from 'node:timers/promises';

import { recordsOf, textsOf } from '~/base/fields';

import type { ModelServer } from './model-server';
import type { Caller, HostRequests } from '../servant-bridge';
import { nearness, TextDirections } from './text-directions';

/** How many rows of a matrix are made before others have their turn. */
const rowsAtOnce = 50;

/**
 * Tells pages how near their texts are to each other in meaning. Where no model can say it, texts are compared
 * by their letters. That finds what belongs to a question, but can't tell a like from its opposite: so nothing
 * is said of pairs then.
 */
export function makeRecallScores(server: ModelServer): HostRequests {
  const directions = new TextDirections(server);
  /** The texts of each page, by their ids: two windows may show two vaults. */
  const indexes = new Map<Caller, Map<string, string>>();

  const indexOf = (caller: Caller): Map<string, string> => {
    const index = indexes.get(caller) ?? new Map<string, string>();
    if (!indexes.has(caller) && !caller.signal.aborted) {
      indexes.set(caller, index);
      caller.signal.addEventListener('abort', () => indexes.delete(caller));
    }
    return index;
  };

  return {
    /** `add` brings texts that are new or changed, `ids` names all that are to stay. */
    async 'recall.sync'({ add, ids }, caller) {
      const index = indexOf(caller);
      const texts: string[] = [];
      for (const { id, text } of recordsOf(add)) {
        if (typeof id !== 'string' || typeof text !== 'string') continue;
        index.set(id, text);
        texts.push(text);
      }
      // So that they are at hand when an answer waits for them.
      if (texts.length > 0) await directions.of(texts, caller.signal).catch(() => null);
      if (!Array.isArray(ids)) return;
      const staying = new Set(textsOf(ids));
      for (const id of index.keys()) if (!staying.has(id)) index.delete(id);
      directions.keepOnly(new Set([...indexes.values()].flatMap((one) => [...one.values()])));
      // The shell was started anew since the page sent them. It does so again after a failure.
      if (index.size < staying.size) throw new Error('기억을 다시 보내 주세요.');
    },
    async 'recall.rank'({ query }, caller) {
      const index = [...indexOf(caller)];
      const all = [String(query), ...index.map(([, text]) => text)];
      const [own, ...others] = (await directions.of(all, caller.signal).catch(() => null)) ?? [];
      const compare = own
        ? (_text: string, place: number) => nearness(own, others[place])
        : letterLikenessTo(String(query));
      return Object.fromEntries(index.map(([id, text], place) => [id, compare(text, place)]));
    },
    /** Null where no model can tell. */
    async 'recall.pairs'({ ids }, caller) {
      const index = indexOf(caller);
      const found = textsOf(ids).filter((id) => index.has(id));
      const texts = found.map((id) => index.get(id) ?? '');
      const all = await directions.of(texts, caller.signal);
      if (!all) return null;
      const scores: number[][] = [];
      for (const one of all) {
        scores.push(all.map((other) => Number(nearness(one, other).toFixed(4))));
        if (scores.length % rowsAtOnce === 0) await nextTurn();
      }
      return { ids: found, scores };
    },
  };
}

/** Compares texts with a query by the pairs of letters in their words, on a scale like that of a model. */
function letterLikenessTo(query: string): (text: string) => number {
  const asked = letterPairs(query);
  return (text) => {
    const pairs = letterPairs(text);
    const shared = [...pairs].filter((pair) => asked.has(pair)).length;
    return 0.75 + (0.2 * shared) / Math.sqrt(asked.size * pairs.size || 1);
  };
}

function letterPairs(text: string): ReadonlySet<string> {
  const pairs = new Set<string>();
  // With these words, which say nothing, begins all that is remembered of the user.
  const words =
    text
      .replace(/^사용자는\s+/, '')
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu) ?? [];
  for (const word of words) {
    for (let at = 0; at + 1 < word.length; at++) pairs.add(word.slice(at, at + 2));
  }
  return pairs;
}
