import { useEffect } from 'react';

import { createStore } from '~/base/store';
import { useBackHandler } from '~/ui/back-button';
import { isPhoneLayout, useIsPhone } from '~/ui/phone-width';
import { shellStore, toggleLeftSide, toggleRightSide } from '~/workspace/shell-state';
import { focusedGroup } from '~/workspace/tab-layout';
import { currentLayout, useFocusedTabs } from '~/workspace/tabs';
import { treeState } from '~/workspace/tree-state';

type PhonePane = 'left' | 'main' | 'right';

/** On a narrow screen one pane shows at a time. Wide screens don't look at this. */
export const phonePane = createStore<PhonePane>('main');

const togglePane = (pane: PhonePane): void =>
  phonePane.set((shown) => (shown === pane ? 'main' : pane));

/** Opens or folds the sidebar at the left; on a narrow screen it takes turns with what is written. */
export const pressLeftToggle = (): void =>
  isPhoneLayout() ? togglePane('left') : toggleLeftSide();

export const pressRightToggle = (): void =>
  isPhoneLayout() ? togglePane('right') : toggleRightSide();

/** Opens something from a list in a side pane and brings it forward, also when it was open already. */
export function openFromSide(open: () => void): void {
  open();
  phonePane.set('main');
}

/** Brings forward whatever was opened, and the file tree while something in it gets a name. */
export function usePaneRules(): void {
  const { active } = useFocusedTabs();
  const renaming = treeState.use((tree) => tree.renaming);
  const isBesideText = phonePane.use((pane) => pane !== 'main');
  // While a name is written, Escape and the back button belong to its field.
  useBackHandler(() => phonePane.set('main'), useIsPhone() && isBesideText && renaming === null);
  useEffect(() => {
    if (treeState.get().renaming === null) phonePane.set('main');
  }, [active]);
  useEffect(() => {
    if (renaming === null) return undefined;
    const { sideClosed, stage } = shellStore.get();
    if (!isPhoneLayout() && sideClosed[stage]) {
      // Nobody sees the field in a folded list. The scroll keeps its first name for now.
      treeState.set((tree) => ({ ...tree, renaming: null }));
      return undefined;
    }
    phonePane.set('left');
    // The scroll that is open wants to be written, once it has its name.
    const isOpen = focusedGroup(currentLayout()).active === renaming;
    return () => {
      if (isOpen) phonePane.set('main');
    };
  }, [renaming]);
}
