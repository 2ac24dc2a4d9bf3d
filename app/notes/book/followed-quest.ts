import { useEffect, useRef, type RefObject } from 'react';

import type { PlacedQuest } from '~/grammar/projects';
import { isFocusHeld } from '~/ui/hold-focus';
import type { LongListHandle } from '~/ui/long-list';

import type { SideRow } from './side-rows';

/**
 * Follows a quest that is moved by keys: its row gets the focus as soon as the list knows the new place, unless the
 * user went on before.
 */
export function useFollowedQuest(
  list: RefObject<LongListHandle | null>,
  rows: readonly SideRow[],
): (quest: PlacedQuest) => void {
  const followed = useRef<{ title: string; before: ReadonlySet<string> } | null>(null);
  const rowsOf = (title: string) =>
    rows.filter(({ shows }) => shows.kind === 'quest' && shows.quest.title === title);
  useEffect(() => {
    const { title, before } = followed.current ?? {};
    if (title === undefined) return;
    const moved = rowsOf(title).find(({ key }) => !before?.has(key));
    if (moved && isFocusHeld()) list.current?.focusRow(moved.key);
    if (moved || !isFocusHeld()) followed.current = null;
    // oxlint-disable-next-line react/exhaustive-deps -- new rows alone tell a new place
  }, [list, rows]);
  return ({ title }) => {
    followed.current = { title, before: new Set(rowsOf(title).map(({ key }) => key)) };
  };
}
