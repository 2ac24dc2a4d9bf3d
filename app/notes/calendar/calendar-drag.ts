import { useEffect, useRef, type PointerEvent as ReactPointerEvent } from 'react';

import { clamp } from '~/base/numbers';
import { createStore } from '~/base/store';
import { shownTitle } from '~/grammar/line-marks';
import { followPointer, type PointerPlace } from '~/ui/pointer-follow';
import { findScrollParent } from '~/ui/scroll-parent';

import type { CalendarDrag, CalendarHold, DragTarget } from './drag-edit';
import { dayLength } from './occurrences';

/** What is dragged in the calendar. After the drop it stays until its line is written. */
export const calendarDrag = createStore<CalendarDrag | null>(null);

/** The day of the calendar under a point of the window. */
export function pointTarget(x: number, y: number): DragTarget | null {
  const cell = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-cal-day]');
  return cell ? targetIn(cell, y) : null;
}

function targetIn(cell: HTMLElement, y: number): DragTarget {
  const { calDay: day = '', zone } = cell.dataset;
  if (zone !== 'grid') return { day, zone: zone === 'month' ? zone : 'allday', min: null };
  const { top, height } = cell.getBoundingClientRect();
  return { day, zone, min: clamp(((y - top) / height) * dayLength, 0, dayLength) };
}

/** `rested`: a finger held the thing for a while and didn't move it. */
type OnDrop = (drag: CalendarDrag, at: PointerPlace, rested: boolean) => unknown;

/** For the calendar's view: takes hold of what is pressed. */
export function useCalendarDrag(onDrop: OnDrop) {
  const letGo = useRef<() => void>(undefined);
  useEffect(() => () => letGo.current?.(), []);
  return (event: ReactPointerEvent<HTMLElement>, hold: CalendarHold): void => {
    if (event.button !== 0 || !event.isPrimary) return;
    event.stopPropagation();
    letGo.current = startDrag(event, hold, onDrop);
  };
}

function startDrag(
  event: ReactPointerEvent<HTMLElement>,
  hold: CalendarHold,
  onDrop: OnDrop,
): () => void {
  // An end is moved within its own day, wherever the pointer strays.
  const column =
    hold.kind === 'resize' ? event.currentTarget.closest<HTMLElement>('[data-cal-day]') : null;
  const targetAt = ({ x, y }: PointerPlace) => (column ? targetIn(column, y) : pointTarget(x, y));
  const target = targetAt({ x: event.clientX, y: event.clientY });
  const min = target?.min ?? null;
  let drag: CalendarDrag = {
    ...hold,
    grab: min === null ? 0 : min - (hold.from?.start ?? min),
    anchor: hold.kind === 'create' ? min : null,
    target,
  };
  const label = document.createElement('div');
  label.className = 'vk-drag-ghost';
  label.textContent = shownTitle(hold.item?.title ?? '');

  const follow = (at: PointerPlace) => {
    drag = { ...drag, target: targetAt(at) ?? drag.target };
    calendarDrag.set(drag);
    if (hold.kind !== 'move') return;
    label.style.left = `${at.x + 14}px`;
    label.style.top = `${at.y + 10}px`;
    if (!label.isConnected) document.body.append(label);
  };
  const forget = () => {
    label.remove();
    calendarDrag.set((current) => (current === drag ? null : current));
  };
  return followPointer(event, {
    onMove: follow,
    onFrame: (at) => scrollAtEdge(at) && follow(at),
    onRelease(at, rested) {
      label.remove();
      void Promise.resolve(onDrop(drag, at, rested)).finally(forget);
    },
    onCancel: forget,
  });
}

const edge = 36;

/** Scrolls the hours or weeks while the pointer is near their edge, the faster the nearer. */
function scrollAtEdge({ x, y }: PointerPlace): boolean {
  const cell = document.elementFromPoint(x, y)?.closest('[data-zone="grid"], [data-zone="month"]');
  const frame = cell && findScrollParent(cell);
  if (!frame) return false;
  const { top, bottom } = frame.getBoundingClientRect();
  const before = frame.scrollTop;
  frame.scrollTop += (Math.max(0, y - bottom + edge) - Math.max(0, top + edge - y)) / 4;
  return frame.scrollTop !== before;
}
