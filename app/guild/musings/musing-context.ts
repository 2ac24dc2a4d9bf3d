import { minute } from '~/base/durations';
import { clamp } from '~/base/numbers';

import { recallBase, recallReach, type Scores } from '../memory/recall-rank';
import type { RecallItem } from '../memory/recall-sync';
import type { TalkLine } from '../talk/talk-lines';
import type { Gatherer } from '../talk/turn-context';
import { countShared, stemSet } from '../words/likeness';
import { zScore } from '../words/robust-stats';
import { musingDetailLine, musingLines } from './musing-lines';
import { notebookEntries, notebookFile, type NotebookEntry } from './notebook';

/** What the servant did alone in the last two days, newest first. */
export const lateMusings = (servantId: string, now: number): readonly NotebookEntry[] =>
  notebookEntries(notebookFile.store.get(), servantId).filter(
    ({ at }) => now - at < 48 * 60 * minute,
  );

const recallId = ({ id }: NotebookEntry): string => `own:${id}`;

/** The same as texts that a message is compared with. */
export const musingRecallItems = (entries: readonly NotebookEntry[]): readonly RecallItem[] =>
  entries.map((entry) => ({ id: recallId(entry), text: `${entry.title}\n${entry.text}` }));

/** What the servant has told of its doings since the user last said something. */
function unansweredTitles(lines: readonly TalkLine[]): ReadonlySet<string> {
  const asked = lines.findLast(({ role }) => role === 'user')?.at ?? 0;
  return new Set(lines.flatMap(({ act, at }) => (act && at > asked ? [act.title] : [])));
}

/** The two entries of which a message most likely speaks. */
export function relevantMusings(
  entries: readonly NotebookEntry[],
  message: string,
  now: number,
  { scores, unanswered }: { scores: Scores; unanswered: ReadonlySet<string> },
): readonly NotebookEntry[] {
  if (message.trim() === '') return [];
  const base = recallBase(scores);
  const asked = stemSet(message);
  const relevance = (entry: NotebookEntry) => {
    const words = countShared(asked, stemSet(`${entry.title} ${entry.text}`));
    const score = scores.get(recallId(entry));
    const nearness =
      base && score !== undefined ? zScore(score, base) / recallReach.auto.leastScore : 0;
    const freshness = Math.exp(-Math.max(0, now - entry.at) / (30 * minute));
    return (
      0.5 * Math.min(2, words) +
      clamp(nearness, 0, 1) +
      freshness * (unanswered.has(entry.title) ? 1 : 0.5)
    );
  };
  return entries
    .map((entry) => ({ entry, value: relevance(entry) }))
    .filter(({ value }) => value >= 0.8)
    .toSorted((a, b) => b.value - a.value)
    .slice(0, 2)
    .map(({ entry }) => entry);
}

/** Whether the user asks what the servant has been doing. */
export const asksForDoings = (message: string): boolean =>
  /뭐\s*(?:했|하고\s*(?:있었|있어|지냈)|하는\s*중|해(?:\s*[?？]|$)|하니|함\s*[?？]?$|하냐|하면서)|혼자\s*뭐|심심했/.test(
    message,
  );

/** Lets the servant speak of what it did alone. */
export const musingContext: Gatherer =
  ({ servant, message, history, now, game }) =>
  ({ own = [], scores = new Map() }) => {
    if (game?.trim()) return {};
    const entries = lateMusings(servant.id, now);
    const unanswered = unansweredTitles(history);
    const relevant = relevantMusings(entries, message, now, { scores, unanswered });
    const others = entries.filter((entry) => !relevant.includes(entry));
    return {
      own: [
        ...own,
        ...relevant.map((entry) => musingDetailLine(entry, now)),
        ...(asksForDoings(message) ? musingLines(others, now) : []),
      ],
    };
  };
