import {
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactElement,
} from 'react';
import { flushSync } from 'react-dom';

import { errorText } from '~/base/error-text';

import { Backdrop } from './backdrop';
import { Icon, type UiIconId } from './icon';
import './menu.css';
import { notice } from './notices';
import type { PointerPlace } from './pointer-follow';
import { placeInWindow } from './place-in-window';

export interface MenuItem {
  readonly label: string;
  readonly icon?: UiIconId | ReactElement;
  /** The keys that do the same, such as "Ctrl \". */
  readonly keys?: string;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** Runs after the menu has closed. A failure is shown to the user. */
  readonly run?: () => unknown;
  /** Takes the place of the menu's items instead of running anything. */
  readonly question?: readonly MenuItem[];
}

interface MenuProps {
  readonly label: string;
  readonly items: readonly MenuItem[];
  /** The pointer's place, or the button under which the menu opens. */
  readonly at: PointerPlace | Element;
  /** Said instead of items when there are none. */
  readonly empty?: string;
  readonly onClose: () => void;
}

/** A menu over the page. The place of an event: `at={{ x: event.clientX, y: event.clientY }}`. */
export function Menu({ label, items, at, empty, onClose }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const [question, setQuestion] = useState<readonly MenuItem[]>();
  const shown = question ?? items;
  const putInPlace = useEffectEvent((element: HTMLElement) => {
    // A question stays where the menu was, as far as there is room for it.
    const { offsetLeft: x, offsetTop: y } = element;
    place(element, question ? { x, y } : at);
  });
  useLayoutEffect(() => {
    if (!menu.current) return;
    putInPlace(menu.current);
    const items = '[role="menuitem"]:not(:disabled)';
    (menu.current.querySelector<HTMLElement>(items) ?? menu.current).focus();
  }, [question]);

  const choose = (item: MenuItem) => {
    if (item.question) return setQuestion(item.question);
    // Closed for good before the action runs, so that what it opens finds the focus where it was.
    flushSync(onClose);
    void runItem(item);
  };
  return (
    <Backdrop clear onClose={onClose}>
      <div
        ref={menu}
        className="vk-menu"
        role="menu"
        aria-label={label}
        tabIndex={-1}
        onKeyDown={(event) => moveFocus(event, onClose)}
      >
        {shown.map((item) => (
          <button
            key={item.label}
            type="button"
            role="menuitem"
            className={item.danger ? 'is-danger' : undefined}
            disabled={item.disabled}
            onClick={() => choose(item)}
            onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
          >
            {typeof item.icon === 'string' ? <Icon id={item.icon} /> : item.icon}
            <span>{item.label}</span>
            {item.keys && <kbd>{item.keys}</kbd>}
          </button>
        ))}
        {shown.length === 0 && (
          <p className="vk-empty" role="menuitem" aria-disabled tabIndex={-1}>
            {empty}
          </p>
        )}
      </div>
    </Backdrop>
  );
}

async function runItem({ run }: MenuItem): Promise<void> {
  try {
    await run?.();
  } catch (error) {
    notice(errorText(error), { tone: 'error' });
  }
}

/** Menus keep at least this much room to the right, so that neighbouring ones open in one line. */
const usualRoom = 220;

function place(menu: HTMLElement, at: PointerPlace | Element): void {
  const { x, y } = at instanceof Element ? below(at) : at;
  placeInWindow(menu, { x: Math.min(x, innerWidth - usualRoom), y });
}

function below(button: Element): PointerPlace {
  const { right, bottom } = button.getBoundingClientRect();
  return { x: right - usualRoom + 10, y: bottom + 4 };
}

/** Lets the arrow keys, Home and End lead from button to button; Tab closes. */
export function moveFocus(event: KeyboardEvent<HTMLElement>, onClose: () => void): void {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const at = items.findIndex((item) => item === document.activeElement);
  const targets = new Map([
    ['ArrowDown', items[at + 1] ?? items[0]],
    ['ArrowUp', items.at(at < 0 ? -1 : at - 1)],
    ['Home', items[0]],
    ['End', items.at(-1)],
  ]);
  if (event.key === 'Tab') onClose();
  else if (!targets.has(event.key)) return;
  event.preventDefault();
  targets.get(event.key)?.focus();
}
