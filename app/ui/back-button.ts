import { useEffect, useEffectEvent } from 'react';

import { createStore } from '~/base/store';

import { isComposing } from './composition';

declare global {
  /** Called by the phone shell: true when the page took the press of the back button. */
  var veskBack: (() => boolean) | undefined;
}

type Listener = () => void;

interface BackHandler {
  readonly answer: Listener;
  readonly place: string | undefined;
}

const handlers: BackHandler[] = [];

/** How many screens are open that going back would close. What is being dragged is none. */
export const closableScreens = createStore(0);

/** Goes back one step: the newest handler answers. False when there is none. */
export function veskBack(): boolean {
  const newest = handlers.at(-1);
  if (!newest) return false;
  // Fields keep what was typed when they are left, not when they are gone.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  newest.answer();
  return true;
}

/** Hands the back button of the phone shell to the page. */
export function startBackButton(): () => void {
  globalThis.veskBack = veskBack;
  return () => {
    globalThis.veskBack = undefined;
  };
}

/**
 * While the screen is shown and `enabled`, it answers the back button and the Escape key, unless a
 * newer one does. For whatever lies above the page and can be closed. What stands beside others names
 * its `place` by a selector: the Escape key isn't meant for it while somewhere else has the focus.
 */
export function useBackHandler(handler: Listener, enabled = true, place?: string): void {
  const answer = useEffectEvent(handler);
  useEffect(() => {
    if (!enabled) return undefined;
    const stop = addBackHandler(() => answer(), place);
    closableScreens.set((count) => count + 1);
    return () => {
      stop();
      closableScreens.set((count) => count - 1);
    };
  }, [enabled, place]);
}

/** `useBackHandler` for what is no screen. Returns the way to stop. */
export function addBackHandler(answer: Listener, place?: string): () => void {
  const handler = { answer, place };
  if (handlers.length === 0) window.addEventListener('keydown', onKeyDown, { capture: true });
  handlers.push(handler);
  return () => {
    handlers.splice(handlers.indexOf(handler), 1);
    if (handlers.length === 0) window.removeEventListener('keydown', onKeyDown, { capture: true });
  };
}

/** Hears the key before any control does, so that one press closes one thing. */
function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || isComposing(event)) return;
  const { activeElement: element, body } = document;
  const newest = handlers.findLast(
    ({ place }) => place === undefined || element === body || element?.closest(place),
  );
  if (!newest) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat) newest.answer();
}
