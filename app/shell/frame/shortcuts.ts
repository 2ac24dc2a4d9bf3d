import { useEffect } from 'react';

import { togglePanel } from '~/workspace/shell-state';

import { closeActiveTab, splitActiveTab } from '../panes/tab-actions';
import { pressRightToggle } from './phone-pane';

interface Frame {
  /** There is a right sidebar that can be folded. */
  readonly hasDock: boolean;
  readonly toggleSearch: () => void;
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>;

/** The Latin letter of a key, also while the keyboard writes Hangul. */
const letterOf = ({ key, code }: KeyPress): string =>
  (/^[a-z]$/i.test(key) ? key : code.replace(/^Key/, '')).toLowerCase();

/**
 * Does what the workspace does on Ctrl or Cmd with this key. True when the browser must not do what
 * it would.
 */
export function runShortcut(press: KeyPress, { hasDock, toggleSearch }: Frame): boolean {
  if (press.code === 'Backslash') return splitActiveTab(press.shiftKey ? 'down' : 'right');
  if (press.code === 'Backquote') togglePanel();
  else if (letterOf(press) === 'k') toggleSearch();
  else if (letterOf(press) === 'j' && hasDock) pressRightToggle();
  else if (letterOf(press) === 'w') closeActiveTab();
  else return false;
  return true;
}

/** Listens to the keys of the whole workspace. */
export function useShortcuts({ hasDock, toggleSearch }: Frame): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
      if (runShortcut(event, { hasDock, toggleSearch })) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [hasDock, toggleSearch]);
}
