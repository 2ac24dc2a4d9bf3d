import { minute } from '~/base/durations';

import { addressesAudience } from '../mind/line-checks';
import { banter } from '../talk/banter';
import { recentBanter } from '../talk/talk-lines';
import { banterState, noteBanter, noteCue } from './banter-state';
import { cueSituation, isCueAllowed, type BanterCue } from './banter-cues';
import { endsInQuestion, paceLevel } from './chatter-pace';
import { dropCue, inShape, noteSaid, type Moment } from './moment';

/** What a cue tells the servant, with how long nobody said anything since `last`. */
export function situationOf(cue: BanterCue, { servant, round, now }: Moment, last: number): string {
  const aside = recentBanter(servant.id).at(-1);
  const since = Math.max(last, aside?.at ?? 0, round.startedAt);
  return cueSituation(cue, new Date(now), {
    quietMinutes: Math.round((now - since) / minute),
    lastBanter: aside?.text,
  });
}

/** Has a servant say something about what just happened. */
export async function speakOfCue(moment: Moment, cue: BanterCue): Promise<void> {
  const { round, servant, lines, pace, now } = moment;
  if (!isCueAllowed(cue.kind, pace, now)) return;
  dropCue(round, cue);
  const situation = situationOf(cue, moment, lines.at(-1)?.at ?? 0);
  noteBanter(now);
  noteCue(cue, now);
  const spoken = await banter(servant, situation, {
    from: { source: `cue:${cue.kind}`, thought: cue.detail ?? '' },
    shape: inShape(servant, paceLevel(pace, now) === 'quiet' ? 2 : 3),
    reject: addressesAudience,
  });
  if (!spoken) return;
  const lastAsked = endsInQuestion(spoken.text);
  banterState.set((state) => ({ ...state, lastAsked, teased: false }));
  noteSaid(round, { beat: 'event', topic: cue.detail ?? cue.kind, at: now });
}
