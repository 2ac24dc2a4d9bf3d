import { useSyncExternalStore } from 'react';

/** The style sheets know the same width. */
const narrowScreen = '(max-width: 640px)';
const query = () => (typeof matchMedia === 'function' ? matchMedia(narrowScreen) : undefined);

/** True on a screen so narrow that it shows one pane at a time. */
export const isPhoneLayout = (): boolean => query()?.matches ?? false;

/** Calls the listener whenever the screen becomes narrow or wide. */
export function onPhoneLayout(listener: () => void): () => void {
  const screen = query();
  screen?.addEventListener('change', listener);
  return () => screen?.removeEventListener('change', listener);
}

/** For screens: `isPhoneLayout`, followed live. */
export const useIsPhone = (): boolean =>
  useSyncExternalStore(onPhoneLayout, isPhoneLayout, () => false);
