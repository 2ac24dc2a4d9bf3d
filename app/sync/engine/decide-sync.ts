import type { AgreedVersion, SyncHead } from './sync-types';

export type SyncDecision =
  | 'none'
  /** Both sides have the same; the device may have to note that they do. */
  | 'same'
  | 'pull'
  | 'push'
  | 'conflict'
  /** The device and the site once agreed on a version that the site knows nothing of. */
  | 'missing-history'
  /** The site has only an older version than the one agreed on. */
  | 'older-history';

/** What to do with a file, from what stands here (null: nothing), what was agreed on, and the site's newest. */
export function decideSync(
  local: string | null,
  agreed: AgreedVersion | undefined,
  head: SyncHead | undefined,
): SyncDecision {
  if (agreed && head && head.revision < agreed.revision) return 'older-history';
  if (head && local === head.hash) return 'same';
  const isEdited = local !== (agreed?.hash ?? null);
  if (head && head.revision !== agreed?.revision) return isEdited ? 'conflict' : 'pull';
  if (!isEdited) return 'none';
  return agreed && !head ? 'missing-history' : 'push';
}
