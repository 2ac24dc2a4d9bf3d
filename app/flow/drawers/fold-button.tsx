import type { ReactNode } from 'react';

import { Icon } from '~/ui/icon';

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
