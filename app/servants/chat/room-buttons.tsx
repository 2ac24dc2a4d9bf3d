import type { MouseEventHandler } from 'react';

import { ArmedButton } from '~/ui/armed-button';
import { Icon, type UiIconId } from '~/ui/icon';

interface RoomButtonProps {
  readonly icon: UiIconId;
  /** Of the icon. */
  readonly size?: number;
  readonly label: string;
  /** More than the label, as a tooltip. */
  readonly title?: string;
  readonly pressed?: boolean;
  readonly disabled?: boolean;
  readonly onClick: MouseEventHandler<HTMLButtonElement>;
}

/** A button in the head of a room, or at one of its lines. */
export const RoomButton = ({
  icon,
  size,
  label,
  title = label,
  pressed,
  disabled = false,
  onClick,
}: RoomButtonProps) => (
  <button
    type="button"
    className="vk-button is-icon"
    aria-label={label}
    title={title}
    aria-pressed={pressed}
    // Not disabled: the focus stays there, and the tooltip says why.
    aria-disabled={disabled || undefined}
    onClick={(event) => !disabled && onClick(event)}
  >
    <Icon id={icon} size={size} />
  </button>
);

interface ClearButtonProps {
  readonly disabled: boolean;
  readonly onClear: () => void;
}

/** Forgets what was said in a room. */
export const ClearButton = ({ disabled, onClear }: ClearButtonProps) => (
  <ArmedButton
    icon="trash"
    label="대화 지우기"
    question="지우기?"
    disabled={disabled}
    onConfirm={onClear}
  />
);
