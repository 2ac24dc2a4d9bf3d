import { useSyncExternalStore } from 'react';

import { phoneMedia } from '~/base/phone-media';

const query = () => (typeof matchMedia === 'function' ? matchMedia(phoneMedia) : undefined);

/** True on a screen that shows one pane at a time. */
export const isPhoneLayout = (): boolean => query()?.matches ?? false;

/** Calls the listener whenever the screen becomes such a one, or no longer is. */
export function onPhoneLayout(listener: () => void): () => void {
  const screen = query();
  screen?.addEventListener('change', listener);
  return () => screen?.removeEventListener('change', listener);
}

/** For screens: `isPhoneLayout`, followed live. */
export const useIsPhone = (): boolean =>
  useSyncExternalStore(onPhoneLayout, isPhoneLayout, () => false);
