import { joinStops } from '~/base/join-stops';
import { startAlone } from '~/base/window-life';
import { currentSession, vaultState, type VaultSession } from '~/vault/session';

import { brainTraits } from '../brains/brains';
import { pickThinkingModel } from '../brains/thinking-model';
import { thoughtPool } from '../mind/thoughts';
import { getServants } from '../people/servants-file';
import { shownMascots } from '../people/shown-servants';
import { activityStore, fetchActivity } from '../senses/activity';
import { startSenses } from '../senses/start-senses';
import { linesOf, pickedServant } from '../talk/talk-lines';
import { startAgentReports } from './agent-reports';
import { banterState } from './banter-state';
import { pickBanterCue, pushBanterEvent } from './banter-cues';
import { speakBeat } from './beat-path';
import { paceLevel, paceOf } from './chatter-pace';
import { speakOfCue } from './cue-path';
import { sendMessage } from './messenger-path';
import type { Moment, Round } from './moment';
import { muse } from './musing-path';
import { startQuestWatch } from './quest-watch';
import { quietReason } from './quiet-reasons';
import { forgetThinking, think } from './thinking-path';

const tickTime = 4_000;

/** Lets the servants speak up by themselves, each as the moment allows. Of several windows, one does. */
export function startChatter(): () => void {
  // Whoever is talked to here perceives what the user does here.
  return joinStops([startSenses(), startAlone('chatter', liveOn)]);
}

function liveOn(): () => void {
  let round: Round | null = null;
  let isTicking = false;

  /** What was in the servants' minds stays with the vault in which it came up. */
  const roundOf = (session: VaultSession): Round => {
    if (round?.session === session) return round;
    const now = Date.now();
    if (round) thoughtPool.set(new Map());
    forgetThinking();
    round = { session, startedAt: now, pending: [], lastBusy: now, said: [] };
    return round;
  };
  const tick = async () => {
    const session = currentSession();
    if (session && vaultState.get().phase === 'ready') await lookAround(roundOf(session));
  };
  const timer = setInterval(() => {
    if (isTicking) return;
    isTicking = true;
    // Whatever failed, or gave way to the user, is tried again by the next look.
    tick()
      .catch(() => undefined)
      .finally(() => (isTicking = false));
  }, tickTime);

  return joinStops([
    startAgentReports(),
    startQuestWatch((cues) => {
      const session = currentSession();
      if (!session) return;
      const own = roundOf(session);
      for (const cue of cues) own.pending = pushBanterEvent(own.pending, cue);
    }),
    () => clearInterval(timer),
  ]);
}

/** Has one servant do one thing, if it is time for any. */
async function lookAround(round: Round): Promise<void> {
  const now = Date.now();
  const reason = quietReason(now);
  if (reason?.forgets) round.pending = [];
  else if (reason) round.lastBusy = now;
  if (reason || (await muse(round.session, now))) return;

  const activity = await fetchActivity();
  activityStore.set(activity);
  const picked = pickedServant();
  if (activity?.idle || !picked || !round.session.isOpen) return;
  const shown = shownMascots();
  const speaker = [picked, ...getServants()].find(({ id }) => shown.has(id));
  if (!speaker) return sendMessage(round, picked, now);

  const lines = linesOf(speaker.id);
  const { metered } = brainTraits(speaker);
  const pace = paceOf(lines, activity, metered);
  const moment: Moment = { round, servant: speaker, lines, pace, activity, now };
  const { pending, startedAt } = round;
  const { lastTalk } = pace;
  const cues = { ...banterState.get(), pending, lastTalk, hasHistory: lastTalk > 0, startedAt };
  let cue = pickBanterCue(cues, new Date(now), paceLevel(pace, now));
  if (cue?.kind === 'ignored') {
    // To be left without an answer is nothing to speak of.
    banterState.set((state) => ({ ...state, teased: true }));
    cue = null;
  }
  // What was said before comes back by itself, as a thought or to fill a silence.
  if (cue?.kind === 'callback') cue = null;
  const model = metered ? null : await pickThinkingModel(speaker);
  if (!round.session.isOpen) return;
  if (model) return think(moment, model, cue);
  await (cue ? speakOfCue(moment, cue) : speakBeat(moment));
}
