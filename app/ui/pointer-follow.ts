import type { PointerEvent as ReactPointerEvent } from 'react';

import { addBackHandler } from './back-button';

export interface PointerPlace {
  readonly x: number;
  readonly y: number;
}

interface PointerFollower {
  /** Called once the pointer has really moved, and then with each move. */
  readonly onMove: (at: PointerPlace) => void;
  /** Called for each picture that the page draws from the first move on. */
  readonly onFrame: (at: PointerPlace) => void;
  /** `rested`: a finger took hold and then let go without moving, as one asks for a menu. */
  readonly onRelease: (at: PointerPlace, rested: boolean) => void;
  /** The drag was given up, by the Escape key or because the browser took the pointer. */
  readonly onCancel: () => void;
}

/** How far a pointer may stray before the press means something else. */
const mouseSlack = 4;
const touchSlack = 8;
const longPress = 350;

/**
 * Follows a pressed pointer over the whole page and returns how to let go of it. A press that never
 * becomes a drag stays a click or a scroll, and the follower hears nothing of it.
 */
export function followPointer(
  { pointerId, pointerType, clientX, clientY }: PointerEvent | ReactPointerEvent,
  { onMove, onFrame, onRelease, onCancel }: PointerFollower,
): () => void {
  // A finger that moves at once wants to scroll. It takes hold of something by resting on it.
  const isTouch = pointerType !== 'mouse';
  const listening = new AbortController();
  const { signal } = listening;
  let at: PointerPlace = { x: clientX, y: clientY };
  let frame = 0;
  let stopBack = () => {};
  const isStill = () =>
    Math.hypot(at.x - clientX, at.y - clientY) <= (isTouch ? touchSlack : mouseSlack);

  const begin = () => {
    document.body.classList.add('vk-dragging');
    stopBack = addBackHandler(cancel);
    swallowClick();
    const nextFrame = () => {
      frame = requestAnimationFrame(nextFrame);
      onFrame(at);
    };
    frame = requestAnimationFrame(nextFrame);
    onMove(at);
  };
  const end = () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    listening.abort();
    stopBack();
    document.body.classList.remove('vk-dragging');
  };
  const cancel = () => {
    if (signal.aborted) return;
    end();
    if (frame) onCancel();
  };
  const beginByTouch = () => {
    navigator.vibrate?.(12);
    begin();
  };
  const timer = isTouch ? setTimeout(beginByTouch, longPress) : undefined;

  const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', run: () => void) => {
    const hear = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      at = { x: event.clientX, y: event.clientY };
      run();
    };
    window.addEventListener(type, hear, { signal });
  };
  listen('pointermove', () => {
    if (frame) return onMove(at);
    if (isStill()) return undefined;
    return isTouch ? cancel() : begin();
  });
  listen('pointerup', () => {
    end();
    if (frame) onRelease(at, isTouch && isStill());
  });
  listen('pointercancel', cancel);
  const keepFromScrolling = (event: Event) => frame && event.preventDefault();
  document.addEventListener('touchmove', keepFromScrolling, { passive: false, signal });
  const keepMenuShut = (event: Event) => {
    // A finger that rests asks for it, too.
    if (!frame && !isTouch) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('contextmenu', keepMenuShut, { capture: true, signal });
  return cancel;
}

/** The release after a drag, given up or not, is no press of what lies there. */
function swallowClick(): void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const swallow = (click: Event) => {
    click.preventDefault();
    click.stopPropagation();
  };
  window.addEventListener('click', swallow, options);
  window.addEventListener('pointerup', () => setTimeout(() => listening.abort()), options);
  window.addEventListener('pointercancel', () => listening.abort(), options);
}
