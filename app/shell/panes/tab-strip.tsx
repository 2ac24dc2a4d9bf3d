import { useState, type MouseEvent } from 'react';

import { Icon } from '~/ui/icon';
import { Menu, type MenuItem } from '~/ui/menu';
import type { PointerPlace } from '~/ui/pointer-follow';
import { runAction } from '~/ui/run-action';
import { newScroll } from '~/workspace/new-scroll';
import { allGroups, type TabGroup } from '~/workspace/tabs/tab-layout';
import { closeTab, focusGroup, splitTab, useTabLayout } from '~/workspace/tabs/tabs';

import { canOpenTabWindow, openTabWindow } from './tab-actions';
import { useTabDrop } from './tab-drop';
import type { TabAdapter } from './tab-faces';
import { TabList } from './tab-list';
import './tab-strip.css';

interface TabGroupViewProps {
  readonly group: TabGroup;
  readonly adapter: TabAdapter;
  readonly dock: boolean;
}

interface OpenMenu {
  readonly label: string;
  readonly items: readonly MenuItem[];
  readonly at: PointerPlace;
  readonly empty?: string;
}

/** The strip over a pane: its tabs, and what makes new ones. */
export function TabGroupView({ group, adapter, dock }: TabGroupViewProps) {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const { side, handlers } = useTabDrop(group.id, () => 'here');
  const number = allGroups(useTabLayout()).indexOf(group) + 1;
  const openTabMenu = (tab: string, at: PointerPlace) =>
    setMenu({ label: adapter.label(tab), items: tabMenu(tab, group.id, adapter, dock), at });
  return (
    <div className={side ? 'vk-tabs is-drop' : 'vk-tabs'} data-number={number} {...handlers}>
      <TabList group={group} adapter={adapter} dock={dock} onMenu={openTabMenu} />
      {dock ? (
        <button
          className="vk-button is-icon"
          aria-label="꽂기"
          title="모듈 꽂기"
          aria-haspopup="menu"
          onClick={({ currentTarget }) => {
            const { left: x, bottom } = currentTarget.getBoundingClientRect();
            setMenu({
              label: '모듈 꽂기',
              items: adapter.add(group.id),
              at: { x, y: bottom + 4 },
              empty: '모든 모듈이 열려 있어요. 탭은 끌어서 메인과 사이드바를 오가요.',
            });
          }}
        >
          <Icon id="plus" />
        </button>
      ) : (
        <button
          className="vk-button is-icon"
          aria-label="새 스크롤"
          title="새 스크롤"
          onClick={() => {
            focusGroup(group.id);
            void runAction('새 스크롤', newScroll);
          }}
        >
          <Icon id="plus" />
        </button>
      )}
      <span className="vk-tabs-gap" />
      <SplitButton group={group} dock={dock} />
      {menu && <Menu {...menu} onClose={() => setMenu(null)} />}
    </div>
  );
}

function SplitButton({ group: { id, active }, dock }: Omit<TabGroupViewProps, 'adapter'>) {
  const label = dock ? '아래로 나누기' : '오른쪽으로 나누기';
  const split = ({ altKey }: MouseEvent) => {
    if (active !== null) splitTab(active, id, dock || altKey ? 'down' : 'right');
  };
  return (
    <button
      className="vk-button is-icon vk-tabs-split"
      aria-label={label}
      title={dock ? label : `${label} (Ctrl \\) · Alt 누르고 누르면 아래로`}
      disabled={active === null}
      onClick={split}
    >
      <Icon id={dock ? 'panel' : 'columns'} />
    </button>
  );
}

function tabMenu(
  tab: string,
  groupId: string,
  adapter: TabAdapter,
  inDock: boolean,
): readonly MenuItem[] {
  const toRight: MenuItem = {
    label: '오른쪽으로 나누기',
    icon: 'columns',
    run: () => splitTab(tab, groupId, 'right'),
  };
  const toWindow: MenuItem = {
    label: '새 창으로 열기',
    icon: 'newWindow',
    run: () => openTabWindow(tab, groupId, adapter.label(tab)),
  };
  return [
    ...(inDock ? [] : [toRight]),
    { label: '아래로 나누기', icon: 'panel', run: () => splitTab(tab, groupId, 'down') },
    ...(canOpenTabWindow() ? [toWindow] : []),
    ...adapter.menu(tab, inDock),
    { label: '닫기', icon: 'x', run: () => closeTab(tab, groupId) },
  ];
}
