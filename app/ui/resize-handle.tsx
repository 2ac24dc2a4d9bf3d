import { useRef, type ComponentProps, type KeyboardEvent, type PointerEvent } from 'react';

import { leaveFocus } from './leave-focus';

const keyStep = 24;

/** The keys that move a handle back and forth. */
const keys = { x: ['ArrowLeft', 'ArrowRight'], y: ['ArrowUp', 'ArrowDown'] } as const;

interface ResizeHandleProps extends ComponentProps<'div'> {
  /** "x" for a handle that moves sideways, "y" for one that moves up and down. */
  readonly axis: 'x' | 'y';
  /** The user takes hold of it. What is returned hears how far they have moved it since, in px. */
  readonly onGrab: (handle: Element) => (travel: number) => void;
}

/** A bar that changes the size of what lies beside it: dragged, or moved with the arrow keys. */
export function ResizeHandle({ axis, onGrab, ...bar }: ResizeHandleProps) {
  const drag = useRef<{ readonly from: number; readonly moveBy: (travel: number) => void }>(null);
  const placeOf = ({ clientX, clientY }: PointerEvent) => (axis === 'x' ? clientX : clientY);

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    const { button, currentTarget: handle, pointerId } = event;
    if (button !== 0) return;
    handle.setPointerCapture(pointerId);
    drag.current = { from: placeOf(event), moveBy: onGrab(handle) };
  };
  const onPointerMove = (event: PointerEvent) =>
    drag.current?.moveBy(placeOf(event) - drag.current.from);
  const release = () => {
    drag.current = null;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = keys[axis].findIndex((key) => key === event.key);
    if (direction < 0) return;
    event.preventDefault();
    onGrab(event.currentTarget)(direction === 0 ? -keyStep : keyStep);
  };
  return (
    <div
      role="separator"
      aria-orientation={axis === 'x' ? 'vertical' : 'horizontal'}
      tabIndex={0}
      onMouseDown={leaveFocus}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyDown={onKeyDown}
      {...bar}
    />
  );
}
