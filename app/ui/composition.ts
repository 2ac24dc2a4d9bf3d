/**
 * True for a key that still belongs to the composition of a syllable. Such an Enter or Escape ends
 * the syllable, and must neither submit nor close anything.
 */
export const isComposing = (event: KeyboardEvent): boolean =>
  // Some browsers end the composition before they tell of the key; only its code 229 gives it away.
  event.isComposing || event.keyCode === 229;
