import { useRef, type KeyboardEvent, type PointerEvent } from 'react';

import { leaveFocus } from '~/ui/leave-focus';

import './split-handle.css';
import { shiftedSizes } from './split-sizes';

const keyStep = 24;

const axes = {
  x: { label: '칸 너비', orientation: 'vertical', keys: ['ArrowLeft', 'ArrowRight'] },
  y: { label: '칸 높이', orientation: 'horizontal', keys: ['ArrowUp', 'ArrowDown'] },
} as const;

interface SplitHandleProps {
  /** "x" between columns, "y" between the groups of a column. */
  readonly axis: 'x' | 'y';
  /** The handle stands before this one of the siblings. */
  readonly index: number;
  readonly siblings: readonly { readonly size: number }[];
  readonly apply: (sizes: readonly number[]) => void;
}

/** The gap between two panes: drag it, or move it with the arrow keys. */
export function SplitHandle({ axis, index, siblings, apply }: SplitHandleProps) {
  const press = useRef<{ readonly at: number; readonly lengths: readonly number[] } | null>(null);
  const { label, orientation, keys } = axes[axis];
  const before = siblings[index - 1]?.size ?? 1;
  const after = siblings[index]?.size ?? 1;

  const lengthsAround = (handle: Element): readonly number[] =>
    [...(handle.parentElement?.children ?? [])]
      .filter((element) => !element.matches('[role="separator"]'))
      .map((element) => element.getBoundingClientRect()[axis === 'x' ? 'width' : 'height']);
  const place = (event: PointerEvent) => (axis === 'x' ? event.clientX : event.clientY);

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    press.current = { at: place(event), lengths: lengthsAround(event.currentTarget) };
  };
  const onPointerMove = (event: PointerEvent) => {
    if (!press.current) return;
    const { at, lengths } = press.current;
    apply(shiftedSizes(lengths, index, place(event) - at));
  };
  const release = () => {
    press.current = null;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = keys.findIndex((key) => key === event.key);
    if (direction < 0) return;
    event.preventDefault();
    const travel = direction === 0 ? -keyStep : keyStep;
    apply(shiftedSizes(lengthsAround(event.currentTarget), index, travel));
  };
  return (
    <div
      className={`vk-split is-${axis}`}
      role="separator"
      aria-label={label}
      aria-orientation={orientation}
      aria-valuenow={Math.round((100 * before) / (before + after))}
      title={`${label} — 두 번 누르면 똑같이`}
      tabIndex={0}
      onMouseDown={leaveFocus}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={release}
      onPointerCancel={release}
      onDoubleClick={() => apply(siblings.map(() => 1))}
      onKeyDown={onKeyDown}
    />
  );
}
