import type { PointerEvent as ReactPointerEvent } from 'react';

import { followPointer, type PointerPlace } from './pointer-follow';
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
  /** A finger held the row and let go without moving, as one asks for a menu. */
  readonly onRest?: (at: PointerPlace) => void;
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

/**
 * After one row is before the next one: gives the gap between two rows a single mark. After the last row
 * of a folder it means the folder's end, though, and not what follows outside.
 */
export function preferBefore(target: DropTarget, selector: string, zones: ZonesOf): DropTarget {
  if (target.zone !== 'after') return target;
  const all = [...document.querySelectorAll(selector)];
  const next = all[all.indexOf(target.el) + 1];
  if (!next || levelOf(next) < levelOf(target.el)) return target;
  return zones(next).includes('before') ? { el: next, zone: 'before' } : target;
}

const levelOf = (row: Element): number => Number(row.getAttribute('aria-level'));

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
  let drag: RunningDrag | undefined;
  followPointer(event, {
    onMove(at) {
      drag ??= liftRow(source, describe());
      drag.follow(at);
    },
    onFrame: (at) => drag?.scroll(at),
    onRelease: (at, rested) => drag?.release(at, rested),
    onCancel: () => drag?.end(),
  });
}

interface RunningDrag {
  follow(at: PointerPlace): void;
  /** Scrolls the list while the pointer is near its upper or lower edge. */
  scroll(at: PointerPlace): void;
  release(at: PointerPlace, rested: boolean): void;
  end(): void;
}

function liftRow(source: Element, spec: ListDrag): RunningDrag {
  const { targets, label, zones, onDrop, onRest } = spec;
  const frame = findScrollParent(source);
  const ghost = document.createElement('div');
  ghost.className = 'vk-drag-ghost';
  ghost.textContent = label;
  document.body.append(ghost);
  document.body.classList.add('vk-list-dragging');
  source.classList.add('is-drag-source');
  let target: DropTarget | undefined;

  const aim = (next: DropTarget | undefined) => {
    if (target) target.el.classList.remove(`is-drop-${target.zone}`);
    if (next) next.el.classList.add(`is-drop-${next.zone}`);
    target = next;
  };
  const targetAt = ({ x, y }: PointerPlace) => {
    const el = document.elementFromPoint(x, y)?.closest(targets);
    if (!el || el === source) return undefined;
    const zone = pickZone(el, y, zones(el));
    return zone && preferBefore({ el, zone }, targets, zones);
  };
  const end = () => {
    aim(undefined);
    ghost.remove();
    document.body.classList.remove('vk-list-dragging');
    source.classList.remove('is-drag-source');
  };
  return {
    follow(at) {
      ghost.style.left = `${at.x + 14}px`;
      ghost.style.top = `${at.y + 10}px`;
      aim(targetAt(at));
    },
    scroll(at) {
      if (!frame) return;
      const { top, bottom } = frame.getBoundingClientRect();
      if (at.y < top + scrollEdge) frame.scrollTop -= scrollStep;
      else if (at.y > bottom - scrollEdge) frame.scrollTop += scrollStep;
      else return;
      aim(targetAt(at));
    },
    release(at, rested) {
      const last = target;
      end();
      if (rested) onRest?.(at);
      else if (last) onDrop(last);
    },
    end,
  };
}
