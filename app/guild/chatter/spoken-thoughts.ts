import { boredom, novelty, type ThinkContext } from '../mind/thought-score';
import { isLateNightThought, type Thought, type ThoughtSource } from '../mind/thoughts';
import { markSpokenWant } from '../heart/wants';
import { noteSongSpoken } from '../senses/heard-music';
import { isForgotten } from '../words/forgetting';
import type { Moment } from './moment';
import type { ThoughtMaterial } from './thought-material';

/** What the servants of this window said of their thoughts: they tire of that. */
interface Spoken {
  topics: ThinkContext['topics'];
  /** When lines came from which source. */
  readonly uses: Map<ThoughtSource, readonly number[]>;
  /** What was last spoken of the user's quests, and of what the servant perceives. */
  doing: string;
  sense: string;
}

const nothingSpoken = (): Spoken => ({ topics: [], uses: new Map(), doing: '', sense: '' });

let spoken = nothingSpoken();

export const forgetSpoken = (): void => void (spoken = nothingSpoken());

/** What was spoken about, as far as that is still in mind. */
export const spokenTopics = (now: number): ThinkContext['topics'] =>
  (spoken.topics = spoken.topics.filter(({ at }) => !isForgotten([at], now)));

/** How tired the servants are of what they spoke from lately, where nothing about it is new. */
export function wornSources({ pace, now }: Moment, { todos, senses }: ThoughtMaterial) {
  const lastReply = spoken.uses.get('conversation')?.at(-1) ?? 0;
  const news = {
    doing: novelty(todos.join(' · '), spoken.doing),
    sense: novelty(senses.join(' / '), spoken.sense),
    conversation: pace.lastTalk > lastReply ? 1 : 0,
  };
  return boredom(Object.fromEntries(spoken.uses), news, now);
}

/** A servant has just said a thought. */
export function noteSpoken(
  { servant: { id }, now }: Moment,
  thought: Thought,
  { todos, senses, hearsMusic }: ThoughtMaterial,
): void {
  const { source, text, topic } = thought;
  const wear = (name: ThoughtSource) =>
    spoken.uses.set(name, [...(spoken.uses.get(name) ?? []), now].slice(-12));
  wear(source);
  if (source !== 'time' && isLateNightThought(thought)) wear('time');
  if (source === 'doing') spoken.doing = todos.join(' · ');
  if (source === 'sense') {
    spoken.sense = senses.join(' / ');
    if (hearsMusic) noteSongSpoken(id, now);
  }
  if (source === 'want') markSpokenWant(id, text, now);
  if (topic) spoken.topics = [...spoken.topics, { topic, at: now }].slice(-24);
}
