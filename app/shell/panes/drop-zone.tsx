import type { DragEvent } from 'react';

import './drop-zone.css';
import { dropSideAt, useTabDrop } from './tab-drop';

interface SplitDropZoneProps {
  /** The group in whose pane it lies. */
  readonly id: string;
  readonly dock: boolean;
}

/** Lies over a pane while a tab is dragged, and shows where it would go. */
export function SplitDropZone({ id, dock }: SplitDropZoneProps) {
  const { side, handlers } = useTabDrop(id, ({ currentTarget, clientX, clientY }: DragEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    return dropSideAt((clientX - left) / width, (clientY - top) / height, dock);
  });
  return <div className="vk-drop-zone" data-side={side} {...handlers} />;
}
