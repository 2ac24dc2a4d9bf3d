import { useLayoutEffect, useRef, type KeyboardEvent, type WheelEvent } from 'react';
import { flushSync } from 'react-dom';

import { Icon, RailIcon } from '~/ui/icon';
import type { MenuPoint } from '~/ui/menu';
import { endTabDrag, startTabDrag } from '~/workspace/tab-drag';
import { isFileTab } from '~/workspace/tab-ids';
import type { TabGroup } from '~/workspace/tab-layout';
import { activateTab, closeTab } from '~/workspace/tabs';

import type { TabAdapter } from './tab-faces';

interface TabListProps {
  readonly group: TabGroup;
  readonly views: TabAdapter;
  readonly dock: boolean;
  readonly onMenu: (tab: string, at: MenuPoint) => void;
}

/** The tabs of a group. What doesn't fit scrolls; the active tab stays in view. */
export function TabList({ group, views, dock, onMenu }: TabListProps) {
  const { id: groupId, open, active } = group;
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!list.current) return undefined;
    const shown = list.current.querySelector('[aria-selected="true"]');
    // Hears at once, and again whenever the strip becomes narrower.
    const sizes = new ResizeObserver(() =>
      shown?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    );
    sizes.observe(list.current);
    return () => sizes.disconnect();
  }, [open, active]);

  const tabs = () => [...(list.current?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])];
  const onKeyDown = (event: KeyboardEvent) => {
    const index = tabs().findIndex((tab) => tab === event.target);
    const tab = open[index];
    if (tab === undefined || event.ctrlKey || event.metaKey || event.altKey) return;
    const actions = new Map([
      [
        'ArrowRight',
        () =>
          tabs()
            .at((index + 1) % open.length)
            ?.focus(),
      ],
      [
        'ArrowLeft',
        () =>
          tabs()
            .at(index - 1)
            ?.focus(),
      ],
      ['Home', () => tabs().at(0)?.focus()],
      ['End', () => tabs().at(-1)?.focus()],
      ['Enter', () => activateTab(tab, groupId)],
      [' ', () => activateTab(tab, groupId)],
      ['Delete', () => closeByKey(tab, index)],
    ]);
    const act = actions.get(event.key);
    if (!act) return;
    event.preventDefault();
    act();
  };
  const closeByKey = (tab: string, index: number) => {
    flushSync(() => closeTab(tab, groupId));
    const next = tabs()[index] ?? tabs().at(-1);
    if (next) holdFocus(next);
  };
  return (
    <div
      ref={list}
      className="vk-tab-list"
      role="tablist"
      onKeyDown={onKeyDown}
      onWheel={scrollAlong}
    >
      {open.map((tab) => (
        <Tab
          key={tab}
          tab={tab}
          groupId={groupId}
          isActive={tab === active}
          views={views}
          onMenu={onMenu}
        />
      ))}
      {open.length === 0 && !dock && (
        <div className="vk-tab" role="tab" aria-selected="true" aria-disabled="true">
          <RailIcon id="scrolls" size={14} />
          <span>스크롤</span>
        </div>
      )}
    </div>
  );
}

/**
 * Focuses the element and keeps the focus there until the user does something. The editor of the scroll
 * that shows now asks for it, and would get the next Delete.
 */
function holdFocus(element: HTMLElement): void {
  element.focus();
  const holding = new AbortController();
  const { signal } = holding;
  const letGo = () => holding.abort();
  window.addEventListener('focusin', () => element.focus(), { signal });
  window.addEventListener('keydown', letGo, { signal, capture: true });
  window.addEventListener('pointerdown', letGo, { signal, capture: true });
}

/** A wheel that only turns up and down moves the strip too. */
function scrollAlong({ currentTarget, deltaX, deltaY }: WheelEvent): void {
  if (deltaX === 0) currentTarget.scrollBy({ left: deltaY });
}

/** Where fingers are the pointer, dragging scrolls the strip. */
const hasMouse = (): boolean => matchMedia('(pointer: fine)').matches;

interface TabProps extends Pick<TabListProps, 'views' | 'onMenu'> {
  readonly tab: string;
  readonly groupId: string;
  readonly isActive: boolean;
}

function Tab({ tab, groupId, isActive, views, onMenu }: TabProps) {
  const label = views.label(tab);
  const close = () => closeTab(tab, groupId);
  return (
    <div
      className="vk-tab"
      role="tab"
      tabIndex={isActive ? 0 : -1}
      aria-selected={isActive}
      aria-label={label}
      title={isFileTab(tab) ? tab : label}
      draggable={hasMouse()}
      onClick={() => activateTab(tab, groupId)}
      onMouseDown={(event) => {
        // The middle button closes; without this it would first begin to scroll.
        if (event.button === 1) event.preventDefault();
      }}
      onAuxClick={({ button }) => {
        if (button === 1) close();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        onMenu(tab, { x: event.clientX, y: event.clientY });
      }}
      onDragStart={(event) => startTabDrag(event, tab, groupId)}
      onDragEnd={endTabDrag}
    >
      {views.icon(tab)}
      <span>{label}</span>
      <button
        className="vk-tab-x"
        tabIndex={-1}
        aria-label={`${label} 닫기`}
        onClick={(event) => {
          event.stopPropagation();
          close();
        }}
      >
        <Icon id="x" size={12} />
      </button>
    </div>
  );
}
