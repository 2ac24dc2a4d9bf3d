interface ProgressProps {
  readonly label: string;
  /** From 0 to 1. */
  readonly share: number;
}

/** How far work is, at the lower end of what it changes: of an element with a position. */
export const Progress = ({ label, share }: ProgressProps) => (
  <span
    className="vk-progress is-below"
    role="progressbar"
    aria-label={label}
    aria-valuenow={Math.round(100 * share)}
    style={{ '--at': `${100 * share}%` }}
  />
);
