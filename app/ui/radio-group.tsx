import type { ComponentProps, KeyboardEvent, ReactNode } from 'react';

interface RadioGroupProps {
  readonly label: string;
  /** `vk-choice` sets the options side by side in one box. */
  readonly className?: string;
  /** `Radio`s. One of them is chosen. */
  readonly children: ReactNode;
}

/** One choice out of a few that are all in sight. The arrow keys go from one to the next. */
export const RadioGroup = ({ label, className, children }: RadioGroupProps) => (
  <div className={className} role="radiogroup" aria-label={label} onKeyDown={chooseByKey}>
    {children}
  </div>
);

interface RadioProps extends ComponentProps<'button'> {
  readonly chosen: boolean;
  readonly onChoose: () => void;
}

export const Radio = ({ chosen, onChoose, ...button }: RadioProps) => (
  <button
    type="button"
    role="radio"
    aria-checked={chosen}
    tabIndex={chosen ? 0 : -1}
    onClick={onChoose}
    {...button}
  />
);

function chooseByKey(event: KeyboardEvent<HTMLElement>): void {
  const step = new Map([
    ['ArrowRight', 1],
    ['ArrowDown', 1],
    ['ArrowLeft', -1],
    ['ArrowUp', -1],
  ]).get(event.key);
  if (step === undefined) return;
  const radios = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')];
  const at = radios.findIndex((radio) => radio === document.activeElement);
  const next = radios.at((at + step) % radios.length);
  event.preventDefault();
  next?.focus();
  next?.click();
}
