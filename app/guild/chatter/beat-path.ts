import {
  beatHistory,
  idleBeatPrompt,
  musingSeed,
  pickFresh,
  pickIdleBeat,
} from '../mind/idle-beats';
import { addressesAudience, claimsUserSaid, overusedStems } from '../mind/line-checks';
import { screenPresenceLine } from '../senses/presence';
import { senseOn } from '../senses/sense-switches';
import { banter } from '../talk/banter';
import { recentBanter } from '../talk/talk-lines';
import { noteBanter } from './banter-state';
import { banterGap, hasJustTalked, isBeatDue, mayAsk, paceLevel } from './chatter-pace';
import {
  groundsOf,
  hasSettled,
  inShape,
  lastHeard,
  noteSaid,
  personaOf,
  type Moment,
} from './moment';
import { freshMemories, musedMemories, noteMused, restMemories } from './rested-memories';

const nextTry = 8_000;

/** Has a servant without a model to think with fill a silence. */
export async function speakBeat(moment: Moment): Promise<void> {
  const { round, servant, pace, activity, now } = moment;
  if (!hasSettled(moment) || !isBeatDue(pace, now, lastHeard(round))) return;
  const level = paceLevel(pace, now);
  const { lastTalk, isMetered } = pace;
  const memories = freshMemories(servant.id, now);
  const beat = pickIdleBeat({
    level,
    now,
    said: round.said,
    canDoing: senseOn('work') && screenPresenceLine(activity, now) !== '',
    hasHistory: lastTalk > 0,
    hasMemories: memories.length > 0,
    lastTalk,
    random: Math.random(),
  });
  const memory = beat === 'memory' ? pickFresh(memories, musedMemories(), Math.random()) : null;
  const musing = beat === 'musing' ? musingSeed(Math.random()) : undefined;
  const thread = beat === 'thread' ? recentBanter(servant.id).at(-1)?.text : undefined;
  let topic: string = beat;
  if (memory) topic = `memory:${memory.id}`;
  if (beat === 'musing') topic = `musing:${now}`;
  if (beat === 'thread') topic = round.said.at(-1)?.topic ?? beat;
  const told = idleBeatPrompt(beat, new Date(now), { musing, memory: memory?.text, thread });
  const isOwnTopic = beat !== 'thread' && beat !== 'flow';
  const { known } = groundsOf(moment);
  noteBanter(now);
  const spoken = await banter(
    servant,
    mayAsk(pace) ? told : `${told}\n이번엔 묻지 말고 혼잣말로만 한다 — 질문으로 끝내지 않는다.`,
    {
      ...beatHistory(beat, hasJustTalked(pace, now)),
      pass: isMetered,
      from: { source: `beat:${beat}`, thought: memory?.text ?? musing ?? thread ?? '' },
      shape: inShape(servant, level === 'quiet' ? 2 : 3),
      reject: (text, asides) =>
        addressesAudience(text) ||
        (isOwnTopic && overusedStems(text, asides, personaOf(servant)).length > 0) ||
        claimsUserSaid(text, known),
    },
  );
  if (spoken) {
    noteSaid(round, { beat, topic, at: now });
    if (memory) noteMused(memory.id);
    restMemories(servant.id, `${memory?.text ?? ''} ${spoken.text}`, now);
  } else if (!isMetered) noteBanter(Date.now() - banterGap(pace, now) + nextTry);
}
