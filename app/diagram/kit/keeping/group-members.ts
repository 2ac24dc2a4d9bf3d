/** What a group's block collects, statement by statement: ids, and directions, of which the last counts. */
export type GroupEntry = string | readonly string[] | { readonly direction: string };

interface GroupMembers {
  readonly members: readonly string[];
  readonly direction?: string | undefined;
}

/**
 * Gives a closed group its members. An id belongs to the first group that claims it: inner blocks close first, so that
 * is the innermost. `claimed` holds the ids of all groups so far.
 */
export function claimMembers(
  ownId: string,
  entries: readonly GroupEntry[],
  claimed: Set<string>,
): GroupMembers {
  const members: string[] = [];
  let direction: string | undefined;
  for (const entry of entries) {
    if (typeof entry === 'object' && 'direction' in entry) {
      direction = entry.direction;
      continue;
    }
    for (const id of typeof entry === 'string' ? [entry] : entry) {
      if (!id.trim() || id === ownId || claimed.has(id)) continue;
      claimed.add(id);
      members.push(id);
    }
  }
  return { members, direction };
}
