import { useLayoutEffect, useRef, useState, type RefObject } from 'react';

/** For a field that comes for a moment: when it goes, the focus is where it was before. */
export function useReturnedFocus<Field extends HTMLElement>(): RefObject<Field | null> {
  const field = useRef<Field>(null);
  const [before] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const element = field.current;
    return () => {
      if (element?.contains(document.activeElement) && before instanceof HTMLElement)
        before.focus();
    };
  }, [before]);
  return field;
}
