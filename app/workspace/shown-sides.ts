import { useSyncExternalStore } from 'react';

import { shellStore, type ShellState } from './shell-state';

/** With both sidebars beside it the text would get less than 320 px. The style sheets know their widths. */
const tightWindow = '(max-width: 811px)';
const query = () => (typeof matchMedia === 'function' ? matchMedia(tightWindow) : undefined);

interface ShownSides {
  readonly left: boolean;
  readonly right: boolean;
}

/** The sidebars that are open and have room: in a tight window the one opened last. */
export function shownSides({ stage, sideClosed, rightOpen, lastSide }: ShellState): ShownSides {
  const open = { left: !sideClosed[stage], right: rightOpen };
  if (!open.left || !open.right || !query()?.matches) return open;
  return { left: lastSide === 'left', right: lastSide === 'right' };
}

/** For screens: `shownSides`, followed live. */
export function useShownSides(): ShownSides {
  useSyncExternalStore(onTightWindow, () => query()?.matches);
  const left = shellStore.use((shell) => shownSides(shell).left);
  const right = shellStore.use((shell) => shownSides(shell).right);
  return { left, right };
}

function onTightWindow(listener: () => void): () => void {
  const window = query();
  window?.addEventListener('change', listener);
  return () => window?.removeEventListener('change', listener);
}

/** Folds or opens the left sidebar of the current stage. */
export function toggleLeftSide(): void {
  shellStore.set((shell) => {
    const { left, right } = shownSides(shell);
    const sideClosed = { ...shell.sideClosed, [shell.stage]: left };
    // Folding one makes no room for the other: nobody asked for that.
    if (left) return { ...shell, sideClosed, rightOpen: right };
    return { ...shell, sideClosed, lastSide: 'left' };
  });
}

export function toggleRightSide(): void {
  shellStore.set((shell) => {
    const { left, right } = shownSides(shell);
    if (!right) return { ...shell, rightOpen: true, lastSide: 'right' };
    const sideClosed = { ...shell.sideClosed, [shell.stage]: !left };
    return { ...shell, rightOpen: false, sideClosed };
  });
}

export function openRightSide(): void {
  shellStore.set((shell) => ({ ...shell, rightOpen: true, lastSide: 'right' }));
}
