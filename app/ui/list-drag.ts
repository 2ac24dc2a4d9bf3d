import type { PointerEvent as ReactPointerEvent } from 'react';

import { findScrollParent } from './scroll-parent';

export type DropZone = 'before' | 'after' | 'into';

export interface DropTarget {
  readonly el: Element;
  readonly zone: DropZone;
}

/** Where on an element the dragged thing may be dropped. */
export type ZonesOf = (element: Element) => readonly DropZone[];

/** What a list says of a drag when it really begins. */
export interface ListDrag {
  /** A selector of everything that the thing might be dropped on. */
  readonly targets: string;
  /** Shown beside the pointer. */
  readonly label: string;
  readonly zones: ZonesOf;
  readonly onDrop: (target: DropTarget) => void;
}

/** The zone that the pointer's height within the element means; nothing where none is allowed. */
export function pickZone(
  element: Element,
  y: number,
  zones: readonly DropZone[],
): DropZone | undefined {
  const { top, height } = element.getBoundingClientRect();
  const at = (y - top) / Math.max(1, height);
  const isBetween = zones.includes('before') && zones.includes('after');
  if (!zones.includes('into')) return isBetween ? (at < 0.5 ? 'before' : 'after') : zones[0];
  if (isBetween && at < 0.28) return 'before';
  if (isBetween && at > 0.72) return 'after';
  return 'into';
}

/** After one row is before the next one: gives the gap between two rows a single mark. */
export function preferBefore(target: DropTarget, selector: string, zones: ZonesOf): DropTarget {
  if (target.zone !== 'after') return target;
  const all = [...document.querySelectorAll(selector)];
  const next = all[all.indexOf(target.el) + 1];
  return next && zones(next).includes('before') ? { el: next, zone: 'before' } : target;
}

const longPress = 350;
/** How far a pointer may stray before the press means something else. */
const touchSlack = 8;
const mouseSlack = 4;
const scrollEdge = 44;
const scrollStep = 10;

/**
 * Drags a row of a list: with the mouse after a small move, by touch after a long press. For the
 * row's `onPointerDown`; a press that doesn't become a drag stays a click or a scroll.
 */
export function startListDrag(
  event: PointerEvent | ReactPointerEvent,
  describe: () => ListDrag,
): void {
  const source = event.currentTarget;
  if (event.button !== 0 || !event.isPrimary || !(source instanceof Element)) return;
  const { pointerId, clientX: startX, clientY: startY } = event;
  const isTouch = event.pointerType !== 'mouse';
  let drag: RunningDrag | undefined;

  const begin = () => {
    drag = liftRow(source, describe());
    drag.follow(startX, startY);
    if (isTouch) navigator.vibrate?.(12);
  };
  const onMove = (move: PointerEvent) => {
    if (move.pointerId !== pointerId) return;
    if (!drag) {
      const way = Math.hypot(move.clientX - startX, move.clientY - startY);
      if (way <= (isTouch ? touchSlack : mouseSlack)) return;
      if (isTouch) return end(false);
      begin();
    }
    drag?.follow(move.clientX, move.clientY);
  };
  const onUp = (up: PointerEvent) => up.pointerId === pointerId && end(true);
  const onCancel = (cancel: PointerEvent) => cancel.pointerId === pointerId && end(false);
  const onTouchMove = (move: TouchEvent) => drag && move.preventDefault();
  const onContextMenu = (menu: Event) => {
    if (!drag && !isTouch) return;
    menu.preventDefault();
    menu.stopPropagation();
  };
  const timer = isTouch ? setTimeout(begin, longPress) : undefined;
  window.addEventListener('pointermove', onMove);
  window.addEventListener('pointerup', onUp);
  window.addEventListener('pointercancel', onCancel);
  document.addEventListener('touchmove', onTouchMove, { passive: false });
  document.addEventListener('contextmenu', onContextMenu, { capture: true });

  function end(drop: boolean): void {
    clearTimeout(timer);
    window.removeEventListener('pointermove', onMove);
    window.removeEventListener('pointerup', onUp);
    window.removeEventListener('pointercancel', onCancel);
    document.removeEventListener('touchmove', onTouchMove);
    document.removeEventListener('contextmenu', onContextMenu, { capture: true });
    drag?.end(drop);
  }
}

interface RunningDrag {
  follow(x: number, y: number): void;
  end(drop: boolean): void;
}

function liftRow(source: Element, { targets, label, zones, onDrop }: ListDrag): RunningDrag {
  const frame = findScrollParent(source);
  const ghost = document.createElement('div');
  ghost.className = 'vk-drag-ghost';
  ghost.textContent = label;
  document.body.append(ghost);
  document.body.classList.add('vk-dragging', 'vk-list-dragging');
  source.classList.add('is-drag-source');
  let target: DropTarget | undefined;

  const aim = (next: DropTarget | undefined) => {
    if (target) target.el.classList.remove(`is-drop-${target.zone}`);
    if (next) next.el.classList.add(`is-drop-${next.zone}`);
    target = next;
  };
  const targetAt = (x: number, y: number) => {
    const el = document.elementFromPoint(x, y)?.closest(targets);
    if (!el || el === source) return undefined;
    const zone = pickZone(el, y, zones(el));
    return zone && preferBefore({ el, zone }, targets, zones);
  };
  return {
    follow(x, y) {
      ghost.style.left = `${x + 14}px`;
      ghost.style.top = `${y + 10}px`;
      if (frame) {
        const { top, bottom } = frame.getBoundingClientRect();
        if (y < top + scrollEdge) frame.scrollTop -= scrollStep;
        else if (y > bottom - scrollEdge) frame.scrollTop += scrollStep;
      }
      aim(targetAt(x, y));
    },
    end(drop) {
      const last = target;
      aim(undefined);
      ghost.remove();
      document.body.classList.remove('vk-dragging', 'vk-list-dragging');
      source.classList.remove('is-drag-source');
      swallowClick();
      if (drop && last) onDrop(last);
    },
  };
}

/** The release after a drag is no press of the row. */
function swallowClick(): void {
  const swallow = (click: Event) => {
    click.preventDefault();
    click.stopPropagation();
  };
  window.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
}
