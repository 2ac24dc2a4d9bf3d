import type { ReactNode } from 'react';

import { createStore } from '~/base/store';
import { Icon } from '~/ui/icon';

const foldStore = createStore({ scales: false, forms: false });

/** Like `useState`, but a drawer that is opened again finds it as it was left. */
export function useFold(fold: 'scales' | 'forms') {
  const isOpen = foldStore.use((folds) => folds[fold]);
  const setOpen = (next: boolean) => foldStore.set((folds) => ({ ...folds, [fold]: next }));
  return [isOpen, setOpen] as const;
}

interface FoldButtonProps {
  readonly isOpen: boolean;
  readonly onToggle: (isOpen: boolean) => void;
  readonly children: ReactNode;
}

/** Shows the rest of a long list, and hides it again. */
export const FoldButton = ({ isOpen, onToggle, children }: FoldButtonProps) => (
  <button
    type="button"
    className="vk-button is-quiet"
    aria-expanded={isOpen}
    onClick={() => onToggle(!isOpen)}
  >
    <Icon id={isOpen ? 'chevronDown' : 'chevronRight'} size={13} />
    {isOpen ? '접기' : children}
  </button>
);
