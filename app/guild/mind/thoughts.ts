import { hour, minute } from '~/base/durations';
import { createStore } from '~/base/store';

import { bigramSimilarity, countShared } from '../words/likeness';

/** What a thought may come from, in the order in which a model is told. */
export const thoughtSources = [
  'conversation',
  'doing',
  'memory',
  'musing',
  'time',
  'event',
  'want',
  'sense',
  'world',
] as const;
export type ThoughtSource = (typeof thoughtSources)[number] | 'later';

/** One of the stories that people read now. */
export interface WorldStory {
  readonly id: number;
  readonly title: string;
  readonly url: string;
  readonly score: number;
  readonly comments: number;
  /** What a story without a page of its own says. */
  readonly text?: string;
}

/** Something that a servant thinks to itself, and may say. */
export interface Thought {
  readonly id: string;
  readonly text: string;
  readonly source: ThoughtSource;
  /** A sudden reaction. */
  readonly quick: boolean;
  /** When it came up, or fell due. */
  readonly at: number;
  /** What it is about, in two or three nouns. */
  readonly topic?: string;
  /** The story of a "world" thought. */
  readonly ref?: WorldStory;
  /** Kept back from an answer, or put off until now. */
  readonly origin?: 'reply' | 'later';
  /** How much the servant wants to say it: 1 to 5, and for a reply thought its weight. */
  readonly rating?: number;
  readonly why?: string;
  /** The rating as the moment corrects it. */
  readonly score?: number;
}

/** A thought kept back from an answer, as the rhythm of the talk weighs it. Its text may be "". */
export interface HeldThought {
  readonly id: string;
  readonly text: string;
  readonly weight: number;
  readonly at: number;
}

/** What came of weighing a servant's thoughts. */
export interface ThinkDecision {
  readonly thought: Thought | null;
  readonly score: number;
  readonly threshold: number;
  /** It pressed enough, it slipped out, or nothing is said. */
  readonly reason: 'over' | 'quick' | 'none';
}

type Thoughts = readonly Thought[];

/** What each servant has on its mind. It is gone with the window. */
export const thoughtPool = createStore<ReadonlyMap<string, Thoughts>>(new Map());

export const lastDecision = createStore<
  ReadonlyMap<string, ThinkDecision & { readonly at: number }>
>(new Map());

const noThoughts: Thoughts = [];

export const getPool = (servantId: string): Thoughts =>
  thoughtPool.get().get(servantId) ?? noThoughts;

export const usePool = (servantId: string): Thoughts =>
  thoughtPool.use((pools) => pools.get(servantId) ?? noThoughts);

/** The one way to change what a servant thinks. */
export function changePool(servantId: string, change: (pool: Thoughts) => Thoughts): void {
  thoughtPool.set((pools) => {
    const pool = pools.get(servantId) ?? noThoughts;
    const next = change(pool);
    const isSame = next.length === pool.length && next.every((thought, at) => thought === pool[at]);
    return isSame ? pools : new Map(pools).set(servantId, next);
  });
}

export const newestFirst = (thoughts: Thoughts): Thoughts =>
  thoughts.toSorted((a, b) => b.at - a.at);

const isReply = ({ origin }: Thought): boolean => origin === 'reply';

/** Puts these thoughts in the place of those that were kept back before. */
export function setReplyThoughts(servantId: string, held: readonly HeldThought[]): void {
  changePool(servantId, (pool) => {
    const known = new Map(pool.filter(isReply).map((thought) => [thought.id, thought]));
    const replies = held.map(({ id, text, weight, at }): Thought => ({
      source: 'conversation',
      quick: false,
      ...known.get(id),
      id,
      text,
      rating: weight,
      at,
      origin: 'reply',
    }));
    return newestFirst([...pool.filter((thought) => !isReply(thought)), ...replies]);
  });
}

export const clearReplyThoughts = (servantId: string): void => setReplyThoughts(servantId, []);

const lateNight =
  /새벽|한밤|밤늦|늦은\s*밤|밤이\s*[깊늦]|이\s*시간까지|잠도|잠을|잠\s*못|못\s*자|안\s*자|깨어\s*있|졸리|밤을?\s*새/;

/** Whether a thought is about how late it is. All of those are one thought. */
export const isLateNightThought = ({ text }: Pick<Thought, 'text'>): boolean =>
  lateNight.test(text);

const particle = /(?:이랑|랑|에서|으로|에게|한테|로|은|는|이|가|을|를|의|도|만|과|와)$/;
const stopStems = new Set(
  (
    '사용 생각 오늘 지금 요즘 그대 마음 기분 모습 하루 시간 느낌 이야 얘기 혼잣 궁금 작은 조금 개 것 수 좀 더 ' +
    '또 잘'
  ).split(' '),
);

/** What a text is about. In a list of nouns, which is `loose`, words of one letter count, too. */
export function topicStems(text: string, loose = false): ReadonlySet<string> {
  const shortest = loose ? 1 : 2;
  const words = text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  const stems = words
    .filter((word) => word.length >= shortest)
    .map((word) => (word.length > 2 ? word.replace(particle, '') : word))
    .filter((word) => word.length >= shortest)
    .map((word) => word.slice(0, 2));
  return new Set(stems.filter((stem) => !stopStems.has(stem)));
}

type About = Pick<Thought, 'topic'> & { readonly text?: string };

const hasTopic = ({ topic = '' }: About): boolean => topic.trim() !== '';

/** Whether two thoughts are about the same thing. Their texts stand in where there is no topic. */
export function sameTopic(a: About, b: About): boolean {
  const stems = (about: About) =>
    hasTopic(about) ? topicStems(about.topic ?? '', true) : topicStems(about.text ?? '');
  return countShared(stems(a), stems(b)) >= (hasTopic(a) && hasTopic(b) ? 1 : 2);
}

type Wording = Pick<Thought, 'text' | 'topic'>;

const readsAlike = (a: Wording, b: Wording): boolean =>
  bigramSimilarity(a.text, b.text) >= 0.45 || (isLateNightThought(a) && isLateNightThought(b));

const isSameThought = (a: Wording, b: Wording): boolean =>
  readsAlike(a, b) || (hasTopic(a) && hasTopic(b) && sameTopic(a, b));

/** Forgets a thought, because it was said or came to nothing, with all that are like it. */
export const dropThought = (servantId: string, id: string): void =>
  changePool(servantId, (pool) => {
    const dropped = pool.find((thought) => thought.id === id);
    if (!dropped) return pool;
    return pool.filter(
      (thought) =>
        thought !== dropped && !readsAlike(thought, dropped) && !sameTopic(thought, dropped),
    );
  });

/** The new thoughts that the servant doesn't have yet. */
export function freshThoughts(thoughts: Thoughts, pool: Thoughts): Thoughts {
  const known = pool.filter((thought) => !isReply(thought) && thought.text.trim() !== '');
  const fresh: Thought[] = [];
  for (const thought of thoughts) {
    if (![...known, ...fresh].some((other) => isSameThought(thought, other))) fresh.push(thought);
  }
  return fresh;
}

/** The thoughts that are still on the servant's mind, the newest first. */
export function trimPool(pool: Thoughts, now: number): Thoughts {
  const sorted = newestFirst(pool);
  const since = (age: number) => (thought: Thought) => now - thought.at < age;
  const replies = sorted.filter(isReply).filter(since(hour));
  const generated = sorted.filter(({ origin }) => origin === undefined).filter(since(20 * minute));
  const later = sorted.filter(({ origin }) => origin === 'later');
  return newestFirst([...generated.slice(0, 9), ...replies.slice(0, 5), ...later]);
}
