/** Tells the page what it hears when another window comes to the front, and then this one again. */
export function seeOtherWindow(): void {
  for (const type of ['focusout', 'focusin']) {
    document.activeElement?.dispatchEvent(new FocusEvent(type, { bubbles: true }));
  }
}
