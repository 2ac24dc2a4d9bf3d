import { clamp } from '~/base/numbers';
import type { PhonePane } from '~/workspace/phone-panes';

/** A finger on its way across the panes. */
export interface Swipe {
  /** The pane that showed when it began. */
  readonly from: PhonePane;
  /** In px. */
  readonly leftWidth: number;
  readonly rightWidth: number;
  /** How far the finger went to the right, in px. */
  readonly dx: number;
  /** In px for each ms, whatever the direction. */
  readonly speed: number;
}

/** Where the side pane that the finger draws stands now: 0 is fully open. */
export function drawnPane(swipe: Omit<Swipe, 'speed'>): {
  readonly pane: 'left' | 'right';
  readonly shift: number;
} {
  const { from, leftWidth, rightWidth, dx } = swipe;
  if (from === 'left' || (from === 'main' && dx > 0)) {
    const start = from === 'main' ? -leftWidth : 0;
    return { pane: 'left', shift: clamp(start + dx, -leftWidth, 0) };
  }
  const start = from === 'main' ? rightWidth : 0;
  return { pane: 'right', shift: clamp(start + dx, 0, rightWidth) };
}

/** The pane that shows once the finger is gone. */
export function paneAfter({ from, leftWidth, rightWidth, dx, speed }: Swipe): PhonePane {
  const isLeft = from === 'left' || (from === 'main' && dx >= 0);
  const width = isLeft ? leftWidth : rightWidth;
  const farEnough = clamp(0.28 * width, 64, 140);
  const travel = Math.abs(dx);
  const passes = travel >= farEnough || (travel >= 34 && speed >= 0.32);
  if (!passes) return from;
  if (from === 'main') return isLeft ? 'left' : 'right';
  const goesBack = from === 'left' ? dx < 0 : dx > 0;
  return goesBack ? 'main' : from;
}
