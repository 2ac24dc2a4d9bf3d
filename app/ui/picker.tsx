import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';

import { Backdrop } from './backdrop';
import { Icon } from './icon';
import { moveFocus } from './menu';
import { placeInWindow } from './place-in-window';

interface PickerOption<Id> {
  readonly id: Id;
  readonly name: string;
  /** More about it, as a tooltip. */
  readonly title?: string | undefined;
}

interface PickerProps<Id> {
  readonly label: string;
  readonly title?: string | undefined;
  readonly options: readonly PickerOption<Id>[];
  readonly chosen: Id;
  readonly onChoose: (id: Id) => void;
  readonly disabled?: boolean;
  /** What the button is, where it isn't a field among others: what it shows, and its look. */
  readonly children?: ReactNode;
  readonly className?: string;
}

/** One choice out of several: shows what is chosen, and the others when it is pressed. */
export function Picker<Id extends string>(props: PickerProps<Id>) {
  const { label, title, options, chosen, onChoose, disabled, children } = props;
  const [openAt, setOpenAt] = useState<Element | null>(null);
  const name = options.find(({ id }) => id === chosen)?.name ?? chosen;
  const close = () => setOpenAt(null);
  return (
    <>
      <button
        type="button"
        className={props.className ?? 'vk-pick'}
        aria-label={children ? undefined : `${label} — ${name}`}
        aria-haspopup="listbox"
        aria-expanded={openAt !== null}
        title={title}
        disabled={disabled}
        onClick={({ currentTarget }) => setOpenAt(currentTarget)}
      >
        {children && <span className="vk-unseen">{label} — </span>}
        {children ?? <span>{name}</span>}
        <Icon id="chevronDown" />
      </button>
      {openAt && (
        <Backdrop clear onClose={close}>
          <Options
            {...props}
            at={openAt}
            onChoose={(id) => {
              close();
              onChoose(id);
            }}
            onClose={close}
          />
        </Backdrop>
      )}
    </>
  );
}

interface OptionsProps<Id> extends PickerProps<Id> {
  readonly at: Element;
  readonly onClose: () => void;
}

function Options<Id extends string>(props: OptionsProps<Id>) {
  const { label, options, chosen, at, onChoose, onClose } = props;
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (list.current) place(list.current, at);
  }, [at]);
  return (
    <div
      ref={list}
      className="vk-menu"
      role="listbox"
      aria-label={label}
      onKeyDown={(event) => moveFocus(event, onClose)}
    >
      {options.map(({ id, name, title }) => (
        <button
          key={id}
          type="button"
          role="option"
          aria-selected={id === chosen}
          title={title}
          data-first-focus={id === chosen || undefined}
          onClick={() => onChoose(id)}
          onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
        >
          {name}
        </button>
      ))}
    </div>
  );
}

const gap = 4;

/** As wide as the button, and under it as far as there is room. */
function place(list: HTMLElement, button: Element): void {
  const { left, bottom, width } = button.getBoundingClientRect();
  list.style.minWidth = `${width}px`;
  placeInWindow(list, { x: left, y: bottom + gap });
}
