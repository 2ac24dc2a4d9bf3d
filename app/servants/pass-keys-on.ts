import type { MouseEvent } from 'react';

/** For a button whose row is about to go: the keys go on to a button of the row beside it. */
export function passKeysOn({ currentTarget }: MouseEvent<HTMLElement>): void {
  const row = currentTarget.parentElement;
  const beside = [row?.nextElementSibling, row?.previousElementSibling];
  for (const other of beside) {
    const button =
      other instanceof HTMLButtonElement
        ? other
        : other?.querySelector<HTMLElement>(':scope > button');
    if (button) return button.focus({ preventScroll: true });
  }
}
