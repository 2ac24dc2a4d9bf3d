import { useLayoutEffect, useRef, type ComponentProps, type RefObject } from 'react';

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

interface ShownInputProps extends Omit<ComponentProps<'input'>, 'value' | 'ref'> {
  readonly text: string;
}

/** An `<input>` that shows the text, and keeps it from the vault's style sheets. */
export function ShownInput({ text, ...input }: ShownInputProps) {
  return <input {...input} ref={useShownText(text)} />;
}
