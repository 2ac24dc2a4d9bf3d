import { useEffect, useRef } from 'react';

import { isPhoneLayout } from '~/ui/phone-width';
import { shellStore } from '~/workspace/shell-state';
import { useTabLayout } from '~/workspace/tabs/tabs';
import { treeState } from '~/workspace/tree-state';

/** The user's last act: who clicks needs no ring that shows where the keys are. */
let usesPointer = false;

/**
 * Gives the keys to the focused pane: to its scroll, or else to its tab. Not on a phone, where the keyboard
 * would cover half of what the user came to read.
 */
export function focusPane(): void {
  const pane = document.querySelector('.vk-pane[data-current]');
  // A scroll that is still opening takes them by itself.
  if (!pane || isPhoneLayout() || pane.querySelector('.vk-editor:empty')) return;
  const find = (selector: string) => pane.querySelector<HTMLElement>(selector);
  const place =
    find('.vk-editor [contenteditable="true"]') ??
    find('[role="tab"][tabindex="0"]') ??
    find('.vk-home button');
  place?.focus({ preventScroll: true, focusVisible: usesPointer ? false : undefined });
}

/** Whether the keys reach nothing: what had the focus is gone, folded away or of no use any more. */
function isFocusLost(): boolean {
  const { activeElement: element, body } = document;
  return (
    !element ||
    element === body ||
    element.matches(':disabled') ||
    !element.checkVisibility({ visibilityProperty: true })
  );
}

/**
 * Leaves the user in the focused pane when the focus went with a tab, a pane or a part of the frame. It draws
 * nothing: a component of its own spares the panes from being drawn anew with every change of the frame.
 */
export function KeptFocus(): null {
  const layout = useTabLayout();
  const shell = shellStore.use();
  const isFirst = useRef(true);
  useEffect(() => {
    const note = ({ type }: Event) => {
      usesPointer = type === 'pointerdown';
    };
    window.addEventListener('keydown', note, { capture: true });
    window.addEventListener('pointerdown', note, { capture: true });
    return () => {
      window.removeEventListener('keydown', note, { capture: true });
      window.removeEventListener('pointerdown', note, { capture: true });
    };
  }, []);
  useEffect(() => {
    // After a renaming the list of scrolls says where the keys belong.
    const isRenaming = treeState.get().renaming !== null;
    if (!isFirst.current && !isRenaming && isFocusLost()) focusPane();
    isFirst.current = false;
  }, [layout, shell]);
  return null;
}
