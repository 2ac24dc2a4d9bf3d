import type { PointerEvent as ReactPointerEvent } from 'react';

import { followPointer, type PointerPlace } from './pointer-follow';
import { findScrollParent } from './scroll-parent';

export type DropZone = 'before' | 'after' | 'into';

export interface DropTarget {
  readonly el: Element;
  readonly zone: DropZone;
  /** The last row of all that belongs to `el`, where the place below it is shown. */
  readonly last?: Element;
}

/** Where on an element the dragged thing may be dropped. */
type ZonesOf = (element: Element) => readonly DropZone[];

/** Whether it means the same to drop something after a row and before the next one. */
type IsOnePlace = (row: Element, next: Element) => boolean;

/** What a list says of a drag when it really begins. */
export interface ListDrag {
  /** A selector of everything that the thing might be dropped on. */
  readonly targets: string;
  /** Shown beside the pointer. */
  readonly label: string;
  readonly zones: ZonesOf;
  readonly isOnePlace?: IsOnePlace;
  /**
   * The rows around a nested one that end with it, from the inside: below it, but left of its words, is below
   * them.
   */
  readonly endingWith?: (row: Element) => readonly Element[];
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

/** Gives the gap between two rows a single mark: after one row is before the next, if that is one place. */
export function preferBefore(
  target: DropTarget,
  selector: string,
  zones: ZonesOf,
  isOnePlace: IsOnePlace = isNoEnd,
): DropTarget {
  if (target.zone !== 'after') return target;
  const all = [...document.querySelectorAll(selector)];
  const next = all[all.indexOf(target.el) + 1];
  if (!next || !zones(next).includes('before') || !isOnePlace(target.el, next)) return target;
  return { el: next, zone: 'before' };
}

/** Where the words of a row begin. */
const wordsOf = (row: Element): number =>
  row.getBoundingClientRect().left + Number.parseFloat(getComputedStyle(row).paddingLeft);

function belowOuter(
  target: DropTarget,
  x: number,
  endingWith: (row: Element) => readonly Element[],
): DropTarget {
  if (target.zone !== 'after' || x >= wordsOf(target.el)) return target;
  const outer = endingWith(target.el);
  const el = outer.find((row) => x >= wordsOf(row)) ?? outer.at(-1);
  return el ? { el, zone: 'after', last: target.el } : target;
}

/** After the last row of a folder is the folder's end, and not what follows outside. */
const isNoEnd: IsOnePlace = (row, next) => levelOf(next) >= levelOf(row);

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

function markedRow({ el, last = el }: DropTarget): HTMLElement | null {
  return last instanceof HTMLElement ? last : null;
}

/** Shows where the lifted row would be dropped: at one place at a time, or at none. */
export function dropMark(): (next: DropTarget | undefined) => void {
  let target: DropTarget | undefined;
  return (next) => {
    const old = target && markedRow(target);
    old?.classList.remove(`is-drop-${target?.zone}`);
    old?.style.removeProperty('--drop-depth');
    target = next;
    if (!next) return;
    const row = markedRow(next);
    row?.classList.add(`is-drop-${next.zone}`);
    if (next.last && next.el instanceof HTMLElement) {
      row?.style.setProperty('--drop-depth', next.el.style.getPropertyValue('--d'));
    }
  };
}

function liftRow(source: Element, spec: ListDrag): RunningDrag {
  const { targets, label, zones, isOnePlace, endingWith = () => [], onDrop, onRest } = spec;
  const frame = findScrollParent(source);
  const ghost = document.createElement('div');
  ghost.className = 'vk-drag-ghost';
  ghost.textContent = label;
  document.body.append(ghost);
  document.body.classList.add('vk-list-dragging');
  source.classList.add('is-drag-source');
  let target: DropTarget | undefined;

  const mark = dropMark();
  const aim = (next: DropTarget | undefined) => {
    target = next;
    mark(next);
  };
  const targetAt = ({ x, y }: PointerPlace) => {
    const el = document.elementFromPoint(x, y)?.closest(targets);
    if (!el || el === source) return undefined;
    const zone = pickZone(el, y, zones(el));
    const found = zone && preferBefore({ el, zone }, targets, zones, isOnePlace);
    return found && belowOuter(found, x, endingWith);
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
