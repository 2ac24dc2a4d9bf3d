import type { VaultSession } from '~/vault/session';

import { brainTraits } from '../brains/brains';
import { pickThinkingModel } from '../brains/thinking-model';
import { limitSentences } from '../mind/line-checks';
import { runMusing } from '../musings/musing-acts';
import { musingUrge } from '../musings/musing-choice';
import { musingMonologuePrompt } from '../musings/musing-prompts';
import { musingActLabels, spokenMusingActs } from '../musings/notebook';
import { getServants } from '../people/servants-file';
import { fetchActivity } from '../senses/activity';
import { banter } from '../talk/banter';
import { longClock } from '../words/clock-words';

/** Lets the servant that longs for it most do something by itself. Returns whether anything came of it. */
export async function muse(session: VaultSession, now: number): Promise<boolean> {
  const urges = getServants().flatMap((servant) => {
    // Such a brain's servant never muses, and must not keep the others from it.
    const urge = brainTraits(servant).metered ? null : musingUrge(servant.id, now);
    return urge === null ? [] : [{ servant, urge }];
  });
  const servant = urges.toSorted((a, b) => b.urge - a.urge)[0]?.servant;
  const model = servant && (await pickThinkingModel(servant));
  if (!servant || !model || !session.isOpen) return false;

  const { id, name, personality } = servant;
  const clock = longClock(new Date(now));
  const context = { name, personality, clock };
  const entry = await runMusing(session, id, model, context, now).catch(() => null);
  if (!entry) return false;
  if (!spokenMusingActs.has(entry.act) || !session.isOpen) return true;

  const { act, title, text, url } = entry;
  // Nobody is there to hear it, but it can be read later.
  const away = (await fetchActivity())?.idle === true;
  await banter(servant, musingMonologuePrompt(entry, clock), {
    away,
    history: 4,
    tie: false,
    pass: false,
    from: { source: `act:${act}`, thought: text },
    act: { kind: musingActLabels[act], title, ...(url !== undefined && { url }) },
    shape: (line) => limitSentences(line, 3),
  }).catch(() => null);
  return true;
}
