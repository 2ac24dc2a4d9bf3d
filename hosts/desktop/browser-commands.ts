import { letterOf } from '~/base/key-letter';

/** With Ctrl or Cmd, and with Shift in capitals: new windows and tabs, history, bookmarks, the page's source and file. */
const commands = /^[nthousNTOS]$/;

/**
 * Keeps the browser that shows Vesk to that: its own windows know nothing of the user, and end with Vesk. What the
 * page itself has a use for stays as it is.
 */
export function withholdBrowserCommands(): void {
  window.addEventListener('keydown', (event) => {
    if (isBrowserCommand(event)) event.preventDefault();
  });
}

function isBrowserCommand(press: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = press;
  if (key === 'F1') return true;
  if (!(ctrlKey || metaKey) || altKey) return false;
  const letter = letterOf(press);
  return commands.test(shiftKey ? letter.toUpperCase() : letter) || (key === 'Delete' && shiftKey);
}
