import type { ReactElement, ReactNode } from 'react';

import { isSecondaryWindow } from '~/base/desktop-door';
import { scrollTitle } from '~/grammar/scroll-names';
import { RailIcon } from '~/ui/icon';
import type { MenuItem } from '~/ui/menu';
import type { ModeView } from '~/workspace/mode-registry';
import { isModuleId, moduleInfo, sideModules } from '~/workspace/modules';
import { openModule } from '~/workspace/stage-switch';
import { stageById } from '~/workspace/stages';
import { moduleTabId, parseTabId } from '~/workspace/tabs/tab-ids';
import { allGroups } from '~/workspace/tabs/tab-layout';
import { currentLayout } from '~/workspace/tabs/tabs';

import { ModuleIcon } from '../pages/module-icon';
import { ModuleView } from '../pages/module-pages';
import { StagePage } from '../pages/stage-pages';

const iconSize = 14;

/** What strips and panes ask of a tab, whatever it shows. */
export interface TabAdapter {
  label(id: string): string;
  icon(id: string): ReactElement | null;
  /** The page of a stage or module. Scrolls have an editor instead. */
  body(id: string, inDock: boolean): ReactNode;
  /** What the tab's menu offers beyond what all tabs have. */
  menu(id: string, inDock: boolean): readonly MenuItem[];
  /** The modules that are open nowhere, to be put into a group of the dock. */
  add(groupId: string): readonly MenuItem[];
}

/** The faces of all tabs, with the views that plug-ins registered. */
export function moduleTabAdapter(views: readonly ModeView[]): TabAdapter {
  const moduleOf = (tab: string) => {
    const subject = parseTabId(tab);
    return subject.kind === 'module' ? moduleInfo(subject.id, views) : undefined;
  };
  const stageOf = (tab: string) => {
    const subject = parseTabId(tab);
    return subject.kind === 'stage' ? stageById(subject.id) : undefined;
  };
  return {
    label(tab) {
      const subject = parseTabId(tab);
      if (subject.kind === 'file') return scrollTitle(subject.path);
      return (moduleOf(tab) ?? stageOf(tab))?.name ?? tab;
    },
    icon(tab) {
      const subject = parseTabId(tab);
      if (subject.kind === 'module') return <ModuleIcon id={subject.id} size={iconSize} />;
      const icon = subject.kind === 'file' ? 'scrolls' : stageOf(tab)?.icon;
      return icon ? <RailIcon id={icon} size={iconSize} /> : null;
    },
    body(tab, inDock) {
      const stage = stageOf(tab);
      if (stage) return <StagePage id={stage.id} />;
      const module = moduleOf(tab);
      const frame = inDock ? 'vk-dock-page' : 'vk-module-page';
      return (
        <div className={module?.wide ? `${frame} is-wide` : frame}>
          {module ? (
            <ModuleView id={module.id} />
          ) : (
            <p className="vk-empty">이 탭은 더는 없어요.</p>
          )}
        </div>
      );
    },
    menu(tab, inDock) {
      const id = moduleOf(tab)?.id;
      // A window of its own has no sidebar.
      if (id === undefined || isSecondaryWindow()) return [];
      return inDock
        ? [{ label: '메인 탭으로 열기', icon: 'panel', run: () => openModule(id, 'main') }]
        : [
            {
              label: '오른쪽 사이드바로',
              icon: 'sidebarRight',
              run: () => openModule(id, 'right'),
            },
          ];
    },
    add(groupId) {
      const taken = new Set(allGroups(currentLayout()).flatMap((group) => group.open));
      return [...sideModules, ...views]
        .filter(({ id }) => isModuleId(id) && !taken.has(moduleTabId(id)))
        .map(({ id, name }) => ({
          label: name,
          icon: <ModuleIcon id={id} />,
          run: () => openModule(id, 'right', groupId),
        }));
    },
  };
}
