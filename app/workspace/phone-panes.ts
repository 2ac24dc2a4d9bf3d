import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';

export type PhonePane = 'left' | 'main' | 'right';

/** On a narrow screen one pane shows at a time. Wide screens don't look at this. */
export const phonePaneStore = createStore<PhonePane>('main');

/**
 * Brings a pane forward. A side pane is an entry of the browser's history, so that going back leads to
 * the main pane.
 */
export function showPhonePane(pane: PhonePane): void {
  if (phonePaneStore.get() === pane) return;
  dropEditFocus();
  phonePaneStore.set(pane);
  // The browser takes its time to go back. What shows by then gets its entry afterwards.
  if (isGoingBack) return;
  if (pane !== 'main') markHistory(pane);
  else leaveMark();
}

let isGoingBack = false;

/** The side pane that the browser's present entry stands for. */
function markedPane(): PhonePane | undefined {
  const { vkPane } = fieldsOf(history.state);
  return vkPane === 'left' || vkPane === 'right' ? vkPane : undefined;
}

function leaveMark(): void {
  if (!markedPane()) return;
  isGoingBack = true;
  history.back();
}

function markHistory(pane: PhonePane): void {
  const state = { ...fieldsOf(history.state), vkPane: pane };
  if (markedPane()) history.replaceState(state, '');
  else history.pushState(state, '');
}

/** Follows the browser when it goes back from a side pane, or forward to one. */
export function startPaneHistory(): () => void {
  const follow = () => {
    const pane = phonePaneStore.get();
    const marked = markedPane() ?? 'main';
    const wasAsked = isGoingBack;
    isGoingBack = false;
    if (pane === marked) return;
    if (wasAsked) {
      if (pane !== 'main') markHistory(pane);
      return;
    }
    dropEditFocus();
    phonePaneStore.set(marked);
  };
  window.addEventListener('popstate', follow);
  // A page that was loaded again in a side pane begins with the main one.
  if (phonePaneStore.get() === 'main') leaveMark();
  return () => window.removeEventListener('popstate', follow);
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
