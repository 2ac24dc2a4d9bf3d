import { useId, type ReactNode } from 'react';

import './settings-rows.css';

interface SettingsCardProps {
  readonly title?: string;
  readonly children: ReactNode;
}

/** Settings that belong together. */
export function SettingsCard({ title, children }: SettingsCardProps) {
  const titleId = useId();
  return (
    <div className="vk-settings-card" role="group" aria-labelledby={title && titleId}>
      {title && <h3 id={titleId}>{title}</h3>}
      {children}
    </div>
  );
}

interface SettingRowProps {
  readonly label: string;
  /** A few small words below the label. */
  readonly note?: ReactNode;
  /** The control. It brings its own name for screen readers. */
  readonly children: ReactNode;
}

/** A setting with its control at the right: a slider, a field, a choice. */
export const SettingRow = ({ label, note, children }: SettingRowProps) => (
  <div className="vk-setting">
    <span>
      <b>{label}</b>
      {note && <small>{note}</small>}
    </span>
    {children}
  </div>
);

interface SettingSwitchProps {
  readonly on: boolean;
  readonly label: string;
  readonly note?: ReactNode;
  readonly disabled?: boolean;
  readonly onToggle: () => void;
}

/** A setting that is on or off. The whole row switches it. */
export function SettingSwitch({ on, label, note, disabled, onToggle }: SettingSwitchProps) {
  const noteId = useId();
  return (
    <button
      type="button"
      className="vk-switch"
      role="switch"
      aria-checked={on}
      aria-label={label}
      aria-describedby={note ? noteId : undefined}
      disabled={disabled}
      onClick={onToggle}
    >
      <b>{label}</b>
      {note && <small id={noteId}>{note}</small>}
    </button>
  );
}
