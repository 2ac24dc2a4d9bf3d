import { useEffect, useRef, type FocusEvent, type RefObject } from 'react';

import type { LongListHandle } from '~/ui/long-list';

/**
 * When the row with the focus leaves a long list, since its quest was finished or deleted, the row
 * that takes its place gets the focus. Returns the `onFocus` for an element around the list.
 */
export function useKeptFocus(
  list: RefObject<LongListHandle | null>,
  rows: readonly { readonly key: string }[],
): (event: FocusEvent) => void {
  const last = useRef({ key: '', index: -1 });
  useEffect(() => {
    const { key, index } = last.current;
    const isLost = index >= 0 && document.activeElement === document.body;
    if (!isLost || rows.some((row) => row.key === key)) return;
    last.current = { key: '', index: -1 };
    const next = rows[Math.min(index, rows.length - 1)];
    if (next) list.current?.focusRow(next.key);
  }, [list, rows]);
  return ({ target }) => {
    const key = target.closest('[data-row]')?.getAttribute('data-row') ?? '';
    last.current = { key, index: rows.findIndex((row) => row.key === key) };
  };
}
