import { askBackground, whenQuiet } from '../brains/background-asks';
import { addressesAudience, claimsUserSaid, inventsQuote } from '../mind/line-checks';
import {
  beginSulk,
  isBrooding,
  parseSulkSteps,
  repeatsSteps,
  sulkContinues,
  sulkPrompt,
  sulkStepPrompt,
  type SulkChain,
} from '../mind/sulk-chain';
import type { ServantRecord } from '../people/servant-record';
import { banter } from '../talk/banter';
import type { TalkLine } from '../talk/talk-lines';
import { noteBanter } from './banter-state';
import { isGoodMoment } from './chatter-pace';
import { groundsOf, inShape, personaOf, type Moment } from './moment';

/** By servant, what it broods on. */
const chains = new Map<string, SulkChain>();

const changeChain = (servantId: string, talkAt: number, change: Partial<SulkChain>): void => {
  const chain = chains.get(servantId);
  if (chain?.talkAt === talkAt) chains.set(servantId, { ...chain, ...change });
};

export const forgetBrooding = (): void => chains.clear();

export function isServantBrooding({ servant, pace, now }: Moment): boolean {
  const chain = chains.get(servant.id);
  return chain !== undefined && isBrooding(chain, pace.lastTalk, now);
}

/** The servant said a line about the talk, and the user is silent: it may go on by itself. */
export function broodOn(servant: ServantRecord, talk: readonly TalkLine[], line: string): void {
  const { id, name } = servant;
  const heard = talk.filter(({ role }) => role === 'user');
  const chain = beginSulk(heard, line, Date.now());
  if (!chain) return;
  chains.set(id, chain);
  whenQuiet((signal) => askBackground(servant, sulkPrompt(name, chain.said, line), signal)).then(
    (reply) => changeChain(id, chain.talkAt, { beats: parseSulkSteps(reply) }),
    // Without a plan, each step goes on from the one before.
    () => undefined,
  );
}

/** Takes the next step, when it is time for it. */
export async function brood(moment: Moment): Promise<void> {
  const { servant, pace, now } = moment;
  const { id } = servant;
  const chain = chains.get(id);
  if (!chain || !sulkContinues(chain, pace.lastTalk, now) || !isGoodMoment(pace, now)) return;
  const { known, heard } = groundsOf(moment);
  const { talkAt, steps } = chain;
  changeChain(id, talkAt, { at: now });
  noteBanter(now);
  const spoken = await banter(servant, sulkStepPrompt(chain), {
    history: false,
    tie: false,
    asides: false,
    from: { source: 'ruminate', thought: steps.at(-1) ?? '' },
    shape: inShape(servant, 2),
    reject: (text) =>
      addressesAudience(text) ||
      repeatsSteps(text, steps) ||
      claimsUserSaid(text, known, personaOf(servant)) ||
      inventsQuote(text, heard),
  });
  changeChain(id, talkAt, spoken ? { steps: [...steps, spoken.text] } : { done: true });
}
