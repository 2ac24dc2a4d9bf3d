import { currentSession } from '~/vault/session';

import { longestSilence } from '../brains/ask-end';
import { GaveWay, whenQuiet } from '../brains/background-asks';
import { requestLocalChat } from '../brains/local-brain';
import { linesOf } from '../talk/talk-lines';
import {
  parseRatings,
  parseThoughts,
  ratingPrompt,
  thoughtPrompt,
  type ThoughtPromptContext,
} from './thought-prompts';
import { decideThought, scoreThought, type ThinkContext } from './thought-score';
import {
  changePool,
  freshThoughts,
  getPool,
  lastDecision,
  newestFirst,
  trimPool,
  type ThinkDecision,
  type Thought,
} from './thoughts';

const mostRated = 6;

const isReply = ({ origin }: Thought): boolean => origin === 'reply';

/**
 * Lets a servant think with a model of this computer, and tells whether it says something now. `force` asks for
 * new thoughts although it has some. A cycle that fails, or gives way to the user, leaves everything as it was.
 */
export async function thinkCycle(
  servantId: string,
  model: string,
  context: ThoughtPromptContext,
  situation: ThinkContext,
  force: boolean,
  random: number = Math.random(),
): Promise<ThinkDecision> {
  const { now } = situation;
  const session = currentSession();
  const ask = async (prompt: string) => {
    const reply = await whenQuiet((signal) =>
      requestLocalChat(model, prompt, { json: true, signal, timeout: longestSilence }),
    );
    // Others may have had their turn first, and the user with them: then the moment is over.
    const hasSpoken = linesOf(servantId).some(({ role, at }) => role === 'user' && at > now);
    if (hasSpoken || session !== currentSession()) throw new GaveWay();
    return reply;
  };

  let pool = trimPool(getPool(servantId), now);
  if (force || pool.length === 0) {
    const held = pool.map(({ text }) => text);
    const reply = await ask(thoughtPrompt({ ...context, held }));
    const newId = () => crypto.randomUUID();
    const thoughts = parseThoughts(reply, now, newId, context.event !== '', context.world);
    pool = trimPool([...freshThoughts(thoughts, pool), ...pool], now);
  }

  const waiting = pool.filter((thought) => !isReply(thought) && thought.text.trim() !== '');
  const toRate = [
    ...waiting.filter(({ origin }) => origin === 'later'),
    ...waiting.filter(({ origin }) => origin !== 'later'),
  ].slice(0, mostRated);
  if (toRate.length > 0) {
    const reply = await ask(ratingPrompt(context, toRate));
    const ratings = parseRatings(reply, toRate.length);
    const rated = new Map(toRate.map((thought, index) => [thought, ratings[index]]));
    pool = pool.map((thought) => ({ ...thought, ...rated.get(thought) }));
  }

  // An answer may have changed what the servant keeps back while the model wrote.
  const ownThoughts = pool.filter((thought) => !isReply(thought));
  changePool(servantId, (current) =>
    newestFirst([...ownThoughts, ...trimPool(current, now).filter(isReply)]).map((thought) =>
      thought.rating === undefined
        ? thought
        : { ...thought, score: scoreThought(thought, situation) },
    ),
  );
  const decision = decideThought(getPool(servantId), situation, random);
  lastDecision.set((last) => new Map(last).set(servantId, { ...decision, at: now }));
  return decision;
}
