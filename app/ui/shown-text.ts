import { useLayoutEffect, useRef, type RefObject } from 'react';

/**
 * Lets an `<input>` show the text without the `value` property of React, which would copy what is typed into the
 * attribute of that name: there a style sheet of the vault could read it, and tell a server by a picture's address.
 */
export function useShownText(text: string): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const input = field.current;
    if (input && input.value !== text) input.value = text;
  }, [text]);
  return field;
}
