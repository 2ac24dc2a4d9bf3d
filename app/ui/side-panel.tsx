import { useState, type ReactNode } from 'react';

import { Icon, type UiIconId } from './icon';
import { Menu, type MenuItem } from './menu';
import './side-panel.css';

/** What a button of a side panel says and does. */
export interface SideAction {
  readonly label: string;
  readonly disabled?: boolean | undefined;
  readonly pressed?: boolean | undefined;
  readonly expanded?: boolean | undefined;
  /** Opened as a menu by a press, unless there is `run`. */
  readonly items?: readonly MenuItem[] | undefined;
  readonly run?: (() => void) | undefined;
}

export interface ScopeTab<Id extends string> {
  readonly id: Id;
  readonly label: string;
  readonly count?: number | undefined;
}

interface SidePanelProps<Id extends string> {
  readonly title: string;
  readonly add?: SideAction | undefined;
  readonly remove?: SideAction | undefined;
  /** Stands between the title and the plus: `SideButton`s. */
  readonly tools?: ReactNode;
  /** Stands under the header and doesn't scroll away with the list. */
  readonly below?: ReactNode;
  readonly tabs?: readonly ScopeTab<Id>[];
  readonly tab?: Id;
  readonly onTab?: (id: Id) => void;
  /** Its lists bring the element that scrolls: `vk-side-list`. */
  readonly children: ReactNode;
}

const nothingToRemove: SideAction = { label: '지울 것이 없어요', disabled: true };

/** The frame of the lists at the left: a title with its buttons, the list, and words that choose its scope. */
export function SidePanel<Id extends string>(props: SidePanelProps<Id>) {
  const { title, add, remove = nothingToRemove, tools, below, tabs, tab, onTab, children } = props;
  return (
    <>
      <header className="vk-side-head">
        <h2>{title}</h2>
        {tools}
        {add && <SideButton icon="plus" {...add} />}
        {add && <SideButton icon="minus" {...remove} />}
      </header>
      {below}
      <div className="vk-side-body">{children}</div>
      {tabs && (
        <nav className="vk-words vk-side-tabs" aria-label={`${title} 범위`}>
          {tabs.map(({ id, label, count }) => (
            <button
              key={id}
              type="button"
              aria-current={id === tab ? 'page' : undefined}
              onClick={() => onTab?.(id)}
            >
              {label}
              {count ? <span className="vk-n">{count}</span> : null}
            </button>
          ))}
        </nav>
      )}
    </>
  );
}

/** An icon button whose label is its tooltip and its name. */
export function SideButton({
  icon,
  label,
  items,
  run,
  disabled = false,
  ...states
}: SideAction & { icon: UiIconId }) {
  const [menuAt, setMenuAt] = useState<Element | null>(null);
  return (
    <>
      <button
        type="button"
        className="vk-button is-icon"
        title={label}
        aria-label={label}
        aria-haspopup={items && 'menu'}
        aria-pressed={states.pressed}
        aria-expanded={states.expanded ?? (items && menuAt !== null)}
        // Not disabled: the focus stays when there is nothing more to do.
        aria-disabled={disabled || undefined}
        onClick={({ currentTarget }) => {
          if (disabled) return;
          if (run) run();
          else setMenuAt(currentTarget);
        }}
      >
        <Icon id={icon} />
      </button>
      {menuAt && items && (
        <Menu label={label} items={items} at={menuAt} onClose={() => setMenuAt(null)} />
      )}
    </>
  );
}
