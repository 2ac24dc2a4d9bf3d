import { topicStems } from '../mind/thoughts';
import { bigramSimilarity, countShared } from '../words/likeness';
import { addressedServants, type MemberCard } from './called-servants';
import type { ChannelLine } from './channels';
import type { GroupThought, GroupTrigger } from './group-prompts';

/** The moment in which somebody may speak in a group room. */
export interface GroupMoment {
  readonly now: number;
  /** What was said, oldest first. */
  readonly lines: readonly ChannelLine[];
  /** How many lines the servants have said since the user spoke. */
  readonly since: number;
  readonly trigger: GroupTrigger;
}

/** Who speaks now, and what it has in mind. */
export interface FloorPick {
  readonly id: string;
  readonly thought: GroupThought | null;
  readonly score: number;
  readonly threshold: number;
  /** It was called, its thought presses enough, the user is owed an answer, or it slipped out. */
  readonly reason: 'called' | 'over' | 'owed' | 'quick';
}

/** What a servant thinks in this round. */
export interface Candidate {
  readonly id: string;
  readonly thoughts: readonly GroupThought[];
}

const rounded = (value: number): number => Number(value.toFixed(2));

const silenceTalk = new RegExp(
  [
    '침묵|정적|조용하(?:네|다|구나|군)|심심하[네다]|말이\\s*없|아무\\s*말|대답이\\s*없',
    '할\\s*말\\s*없|무슨\\s*(?:말을?|얘기를?)\\s*할',
  ].join('|'),
);

export const sharesStem = (some: ReadonlySet<string>, text: string): boolean =>
  countShared(some, topicStems(text)) > 0;

/** The user's last line, once the talk has gone on for some lines without it; null before that. */
export function userLineLeftBehind(lines: readonly ChannelLine[]): ChannelLine | null {
  const at = lines.findLastIndex(({ by }) => by === 'user');
  return at >= 0 && lines.length - at > 3 ? (lines[at] ?? null) : null;
}

/** How much a thought presses, as the flow of the talk corrects its rating. */
export function scoreGroupThought(
  servantId: string,
  thought: Pick<GroupThought, 'text' | 'act' | 'rating'>,
  { now, lines, trigger }: GroupMoment,
  called: boolean,
): number {
  const { text, act, rating } = thought;
  const isOwn = ({ by }: ChannelLine) => by === servantId;
  const last = lines.at(-1);
  const lastFour = lines.slice(-4);
  const lastSix = lines.slice(-6);
  const stems = topicStems(text);
  const sinceOwn = Math.max(0, now - (lines.findLast(isOwn) ?? lines[0] ?? { at: now }).at);
  const isDuel =
    last !== undefined &&
    lines.length >= 4 &&
    last.by !== 'user' &&
    !isOwn(last) &&
    lastFour.every((line) => isOwn(line) || line.by === last.by);
  const isStale = lastSix.filter((line) => sharesStem(stems, line.text)).length >= 2;
  const leftBehind = userLineLeftBehind(lines);
  const told = new Set(lastSix.flatMap((line) => [...topicStems(line.text)]));

  const gains = [
    called && 1.5,
    last?.by === 'user' && 0.5,
    [...stems].filter((stem) => !told.has(stem)).length >= 2 && 0.3,
  ];
  const losses = [
    last !== undefined && isOwn(last) && 1,
    0.3 * lastFour.filter(isOwn).length,
    isDuel && 0.6,
    act === 'differ' && 0.4,
    act === 'joke' && last?.act === 'joke' && 0.6,
    act === 'new' && trigger === 'message' && last?.by !== 'user' && 0.7,
    lastSix.some((line) => bigramSimilarity(line.text, text) >= 0.5) && 1.5,
    isStale && act === 'new' && 1,
    isStale && act !== 'new' && trigger === 'pause' && 0.8,
    leftBehind !== null && act !== 'answer' && sharesStem(stems, leftBehind.text) && 0.6,
    silenceTalk.test(text) && 1.5,
  ];
  const sum = (amounts: readonly (number | false)[]) =>
    amounts.reduce<number>((total, amount) => total + Number(amount), 0);
  return rounded(rating * Math.min(1.3, 1.02 ** (sinceOwn / 10_000)) + sum(gains) - sum(losses));
}

/** How much a thought must press: more with each line that the servants say among themselves. */
export const speakThreshold = ({ since }: Pick<GroupMoment, 'since'>): number =>
  rounded(3.3 + Math.min(1.2, 0.12 * since));

/** Who speaks now; null for nobody. `random` is from 0 to 1. */
export function pickGroupSpeaker(
  candidates: readonly Candidate[],
  members: readonly MemberCard[],
  moment: GroupMoment,
  random: number,
): FloorPick | null {
  const { lines } = moment;
  const last = lines.at(-1);
  const called = new Set(last ? addressedServants(last.text, members, last.by) : []);
  const threshold = speakThreshold(moment);
  const scored = candidates
    .flatMap(({ id, thoughts }) =>
      thoughts.map((thought) => ({
        id,
        thought,
        threshold,
        score: scoreGroupThought(id, thought, moment, called.has(id)),
      })),
    )
    .toSorted((a, b) => b.score - a.score);

  const ofCalled = scored.find(({ id }) => called.has(id));
  if (ofCalled) return { ...ofCalled, reason: 'called' };
  const silent = candidates.find(({ id }) => called.has(id));
  if (silent)
    return { id: silent.id, thought: null, score: threshold, threshold, reason: 'called' };

  const [best] = scored;
  if (best && best.score >= threshold) return { ...best, reason: 'over' };
  if (last?.by === 'user') {
    if (best) return { ...best, reason: 'owed' };
    const lastSpoke = ({ id }: Candidate) => lines.findLast(({ by }) => by === id)?.at ?? 0;
    const [next] = candidates.toSorted((a, b) => lastSpoke(a) - lastSpoke(b));
    return next ? { id: next.id, thought: null, score: 0, threshold, reason: 'owed' } : null;
  }
  return best && best.score >= 2.5 && random < 0.1 ? { ...best, reason: 'quick' } : null;
}
