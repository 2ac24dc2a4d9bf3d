/**
 * Keeps the focus inside the element until the user does something. For keys that lead on in a list while a
 * scroll is still opening: its editor asks for the focus, and would get the next key.
 */
export function holdFocus(place: Element): void {
  const holding = new AbortController();
  const { signal } = holding;
  const letGo = () => holding.abort();
  const giveBack = ({ target, relatedTarget }: FocusEvent) => {
    const isInside = target instanceof Node && place.contains(target);
    if (!isInside && relatedTarget instanceof HTMLElement) relatedTarget.focus();
  };
  window.addEventListener('focusin', giveBack, { signal });
  window.addEventListener('keydown', letGo, { signal, capture: true });
  window.addEventListener('pointerdown', letGo, { signal, capture: true });
}
