import { useState, type MouseEventHandler } from 'react';

import { Icon, type UiIconId } from './icon';

interface ArmedButtonProps {
  readonly icon: UiIconId;
  /** Of the icon. */
  readonly size?: number;
  /** For screen readers, as long as only the icon shows. */
  readonly label: string;
  readonly title?: string;
  /** The few words that take the icon's place after the first press. */
  readonly question: string;
  /** False where nothing would be lost: then one press is enough. */
  readonly asks?: boolean;
  readonly disabled?: boolean;
  readonly onConfirm: MouseEventHandler<HTMLButtonElement>;
}

/** A bare sign that destroys. It asks by changing its own words: only a second press does it, never a double one. */
export function ArmedButton({
  icon,
  size,
  label,
  title = label,
  question,
  asks = true,
  disabled = false,
  onConfirm,
}: ArmedButtonProps) {
  const [wasPressed, setWasPressed] = useState(false);
  const armed = wasPressed && !disabled;
  return (
    <button
      type="button"
      className={`vk-button is-icon${armed ? ' is-armed' : ''}`}
      title={title}
      aria-label={armed ? undefined : label}
      // Not disabled: the focus stays there, and the tooltip says why.
      aria-disabled={disabled || undefined}
      onClick={(event) => {
        if (disabled || (armed && event.detail > 1)) return;
        setWasPressed(asks && !armed);
        if (armed || !asks) onConfirm(event);
      }}
      onBlur={() => setWasPressed(false)}
      // A finger leaves after each press.
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setWasPressed(false)}
    >
      {armed ? <span>{question}</span> : <Icon id={icon} size={size} />}
    </button>
  );
}
