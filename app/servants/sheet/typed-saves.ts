import { useEffect, useEffectEvent } from 'react';

import { onPageHide } from '~/base/page-life';

/** How long somebody pauses before what they typed is saved, in ms. */
const pause = 1_000;

interface TypedSaves {
  /** What the user typed, or null. */
  readonly typed: string | null;
  /** False for what others would see half written. */
  readonly whilePausing?: boolean;
  /** The field is still there and goes on with what was typed, unless it is the last time. */
  readonly save: (isLast: boolean) => void;
}

/** Saves what stands in a field that is never left: the user pauses, the page hides, or the field disappears. */
export function useTypedSaves({ typed, whilePausing = true, save }: TypedSaves): void {
  const saveNow = useEffectEvent(save);
  useEffect(() => {
    if (typed === null) return undefined;
    const stopListening = onPageHide(() => saveNow(false));
    const timer = whilePausing ? setTimeout(() => saveNow(false), pause) : undefined;
    return () => {
      stopListening();
      clearTimeout(timer);
    };
  }, [typed, whilePausing]);
  useEffect(() => () => saveNow(true), []);
}
