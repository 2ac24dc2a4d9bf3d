import { createStore } from '~/base/store';
import { useBackHandler } from '~/ui/back-button';

export type PhonePane = 'left' | 'main' | 'right';

/** On a narrow screen one pane shows at a time. Wide screens don't look at this. */
export const phonePaneStore = createStore<PhonePane>('main');

/** Brings a pane forward. Going back leads from a side pane to the main one. */
export function showPhonePane(pane: PhonePane): void {
  if (phonePaneStore.get() === pane) return;
  dropEditFocus();
  phonePaneStore.set(pane);
}

/** `useBackHandler` for what is open in the main pane. While a side pane covers it, going back leaves that. */
export function useBackInMain(handler: () => void, enabled = true, place?: string): void {
  const isInFront = phonePaneStore.use((pane) => pane === 'main');
  useBackHandler(handler, enabled && isInFront, place);
}

const editable = 'input, textarea, [contenteditable="true"]';

/** Takes focus and selection out of what is written, so that the keyboard on the screen closes. */
export function dropEditFocus(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused.closest(`${editable}, .vk-main`)) focused.blur();
  const selection = document.getSelection();
  const anchor = selection?.anchorNode;
  const selected = anchor instanceof Element ? anchor : anchor?.parentElement;
  if (selected?.closest('[contenteditable="true"], .vk-main')) selection?.removeAllRanges();
}

/**
 * Does what shows in the main pane, and brings that forward: the user may have chosen it in a side pane. A tab
 * that is opened comes forward by itself.
 */
export function openFromSide<Result>(open: () => Result): Result {
  const result = open();
  showPhonePane('main');
  return result;
}
