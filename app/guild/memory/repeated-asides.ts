import { servantHost } from '~/base/servant-door';

import { activation } from '../words/forgetting';
import { inZUnits, robustStats, zScore } from '../words/robust-stats';
import { isAnchor, scoresWhere } from './recall-rank';
import { rankRecall, setRecallItems } from './recall-sync';

/** Whether a servant is about to say again what it just said to itself. Only the desktop shell can tell. */
export async function repeatsRecentAside(
  text: string,
  asides: readonly { readonly text: string; readonly at: number }[],
  now: number,
): Promise<boolean> {
  const recent = asides
    .filter((aside) => aside.text.trim() !== '' && activation([aside.at], now) >= 0.2)
    .slice(-6)
    .map((aside) => ({ id: `aside:${aside.at}`, text: aside.text.trim() }));
  if (recent.length === 0 || text.trim() === '' || !servantHost()) return false;
  setRecallItems('asides', recent);
  const scores = await rankRecall(text);
  const base = robustStats(scoresWhere(scores, isAnchor));
  if (!base) return false;
  return recent.some(({ id }) => zScore(scores.get(id) ?? -Infinity, base) >= inZUnits(0.065));
}
