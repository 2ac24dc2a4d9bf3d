import { useState, type DragEvent } from 'react';

import { endTabDrag, isTabDrag, readTabDrag, type TabDrag } from '~/workspace/tabs/tab-drag';
import type { SplitSide } from '~/workspace/tabs/tab-layout';
import { moveTab, moveTabToNewGroup, openTab, splitTab } from '~/workspace/tabs/tabs';

/** Into the pane itself, or into a new one on that side of it. */
type DropSide = 'here' | SplitSide;

const lastThird = 2 / 3;

/** What a drop at this place of a pane means; `x` and `y` run from 0 to 1. */
export function dropSideAt(x: number, y: number, inDock: boolean): DropSide {
  if (!inDock && x > lastThird && x >= y) return 'right';
  return y > lastThird ? 'down' : 'here';
}

function dropTab({ path, from }: TabDrag, groupId: string, side: DropSide): void {
  const isFromTree = from === '';
  if (side === 'here') {
    if (isFromTree) openTab(path, groupId, { newTab: true });
    else moveTab(path, from, groupId);
  } else if (isFromTree) splitTab(path, groupId, side);
  else moveTabToNewGroup(path, from, groupId, side);
}

/** Lets tabs be dropped on an element of a group. `side` is where the hovering one would go. */
export function useTabDrop(groupId: string, sideOf: (event: DragEvent) => DropSide) {
  const [side, setSide] = useState<DropSide | null>(null);
  return {
    side,
    handlers: {
      onDragOver(event: DragEvent) {
        if (!isTabDrag(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
        setSide(sideOf(event));
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        const isInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
        if (!isInside) setSide(null);
      },
      onDrop(event: DragEvent) {
        setSide(null);
        endTabDrag();
        const drag = readTabDrag(event);
        if (!drag) return;
        event.preventDefault();
        dropTab(drag, groupId, sideOf(event));
      },
    },
  };
}
