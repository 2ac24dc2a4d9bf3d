import type { VaultSession } from '~/vault/session';

import { memoriesOf } from '../memory/memories';
import type { SaidBeat } from '../mind/idle-beats';
import { limitSentences, trimRepeatedOpener } from '../mind/line-checks';
import type { ServantRecord } from '../people/servant-record';
import type { Activity } from '../senses/presence';
import { recentBanter, type TalkLine } from '../talk/talk-lines';
import { banterState } from './banter-state';
import type { BanterCue } from './banter-cues';
import { isSettled, type Pace } from './chatter-pace';

/** What the servants have in mind between two looks at one vault. Another vault begins anew. */
export interface Round {
  readonly session: VaultSession;
  readonly startedAt: number;
  /** What happened to quests, and waits to be spoken about. */
  pending: readonly BanterCue[];
  /** When somebody was answered or heard last. */
  lastBusy: number;
  /** What was said to fill a silence. */
  said: readonly SaidBeat[];
}

/** The moment in which a servant may speak up, as it was when it was looked at. */
export interface Moment {
  readonly round: Round;
  readonly servant: ServantRecord;
  readonly lines: readonly TalkLine[];
  readonly pace: Pace;
  readonly activity: Activity | null;
  readonly now: number;
}

export const hasSettled = ({ round, pace, now }: Moment): boolean =>
  isSettled(round.startedAt, pace.lastTalk, now);

/** When the servants were heard last, whatever they said. */
export const lastHeard = ({ lastBusy }: Round): number =>
  Math.max(banterState.get().lastBanter, lastBusy);

export const dropCue = (round: Round, cue: BanterCue): void => {
  round.pending = round.pending.filter((other) => other !== cue);
};

const mostSaid = 12;

export const noteSaid = (round: Round, said: SaidBeat): void => {
  round.said = [...round.said, said].slice(-mostSaid);
};

/** Makes the last words of a line that nobody asked for: short, and without the opening that was just used. */
export const inShape =
  ({ id }: ServantRecord, sentences: number) =>
  (text: string): string => {
    const asides = recentBanter(id).map((line) => line.text);
    return limitSentences(trimRepeatedOpener(text, asides), sentences);
  };

export const textsIn = (items: readonly { readonly text: string }[]): readonly string[] =>
  items.map(({ text }) => text);

/** What a line may refer to: all that was said and is remembered, and of that what came from the user. */
export function groundsOf({ servant, lines }: Moment) {
  const memories = memoriesOf(servant.id);
  const heard = lines.filter(({ role }) => role === 'user');
  return { known: textsIn([...lines, ...memories]), heard: textsIn([...heard, ...memories]) };
}

export const personaOf = ({ name, epithet, personality }: ServantRecord): string =>
  `${name} ${epithet} ${personality}`;
