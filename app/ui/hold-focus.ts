let held: Element | null = null;

/**
 * Lets the element keep the focus until the user does something else. For keys that lead on in a list while a
 * scroll is still opening: its editor asks `isFocusHeld` first, or it would get the next key.
 */
export function holdFocus(place: Element): void {
  if (held === null) {
    const letGo = () => {
      held = null;
      window.removeEventListener('keydown', letGo, true);
      window.removeEventListener('pointerdown', letGo, true);
    };
    window.addEventListener('keydown', letGo, true);
    window.addEventListener('pointerdown', letGo, true);
  }
  held = place;
}

/** For what would take the focus unasked: whether the user is busy with the keys somewhere. */
export const isFocusHeld = (): boolean => held?.contains(document.activeElement) ?? false;
