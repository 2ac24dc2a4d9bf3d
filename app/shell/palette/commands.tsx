import { Icon, RailIcon, SlotIcon } from '~/ui/icon';
import type { Choice } from '~/ui/choice-list';
import { closeVault } from '~/vault/opening/open-vault';
import { vaultState } from '~/vault/session';
import {
  editorPrefs,
  toggleActiveLine,
  toggleChangeMarks,
  toggleFocus,
  toggleLineNumbers,
  toggleTypewriter,
} from '~/workspace/editor-prefs';
import { openTodayJournal } from '~/workspace/journal';
import { modeRegistry } from '~/workspace/mode-registry';
import { sideModules, type ModuleId } from '~/workspace/modules';
import { newScroll } from '~/workspace/new-scroll';
import { openFromSide } from '~/workspace/phone-panes';
import { shellStore, toggleTheme } from '~/workspace/shell-state';
import { openModule, switchStage } from '~/workspace/stage-switch';
import { stageAvailable, stageList } from '~/workspace/stages';
import { isPageOf } from '~/workspace/tabs/tab-ids';
import { focusedGroup } from '~/workspace/tabs/tab-layout';
import { currentLayout } from '~/workspace/tabs/tabs';

import { pressLeftToggle, pressPanelToggle, pressRightToggle } from '../frame/side-toggles';
import { ModuleIcon } from '../pages/module-icon';

/** One thing that the palette can do. */
export interface PaletteItem extends Choice {
  readonly run: () => unknown;
}

/**
 * What belongs to the scrolls happens among them, wherever the user was. Someone who is there already
 * keeps their tabs as they are.
 */
export const inScrollStage = (action: () => unknown) => () => {
  const { active } = focusedGroup(currentLayout());
  const isThere = shellStore.get().stage === 'scroll' && isPageOf('scroll', active);
  if (!isThere) switchStage('scroll');
  return action();
};

/** All commands as they are now. */
export function paletteItems(): readonly PaletteItem[] {
  const { phase, name } = vaultState.get();
  const isReady = phase === 'ready';
  return [
    ...(isReady ? scrollCommands : []),
    ...stageCommands(),
    ...(isReady ? moduleCommands() : []),
    ...frameCommands,
    ...editorCommands(),
    // Also the way out of a vault that never finishes opening.
    ...(phase === 'none' ? [] : [changeVault(name)]),
    ...modeCommands(isReady),
  ];
}

const scrollCommands: readonly PaletteItem[] = [
  {
    group: '스크롤',
    label: '일지',
    hint: '오늘',
    icon: <RailIcon id="scrolls" size={16} />,
    run: inScrollStage(openTodayJournal),
  },
  {
    group: '스크롤',
    label: '새 스크롤',
    icon: <Icon id="plus" />,
    run: inScrollStage(newScroll),
  },
];

const stageCommands = (): readonly PaletteItem[] =>
  stageList.filter(stageAvailable).map(({ id, name, verb, icon }) => ({
    group: '단계',
    label: name,
    hint: verb,
    icon: <RailIcon id={icon} size={16} />,
    run: () => switchStage(id),
  }));

const openInMain = (group: string, id: ModuleId, name: string): PaletteItem => ({
  group,
  label: `${name} 열기`,
  hint: '메인 탭',
  icon: <ModuleIcon id={id} />,
  run: () => openModule(id, 'main'),
});

const moduleCommands = (): readonly PaletteItem[] =>
  sideModules.map(({ id, name }) => openInMain('모듈', id, name));

const frameCommands: readonly PaletteItem[] = [
  {
    group: '명령',
    label: '하단 패널 열기 · 닫기',
    hint: 'Ctrl+`',
    icon: <Icon id="panel" />,
    run: () => pressPanelToggle(),
  },
  {
    group: '명령',
    label: '출력 보기',
    hint: '하단 패널',
    icon: <Icon id="panel" />,
    run: () => pressPanelToggle('output'),
  },
  {
    group: '명령',
    label: '오른쪽 사이드바 열기 · 닫기',
    hint: 'Ctrl J',
    icon: <Icon id="sidebarRight" />,
    run: pressRightToggle,
  },
  {
    group: '명령',
    label: '왼쪽 사이드바 접기 · 펴기',
    hint: '레일 아이콘 다시 누르기',
    icon: <Icon id="sidebarLeft" />,
    run: pressLeftToggle,
  },
  { group: '명령', label: '밝게 · 어둡게', icon: <Icon id="moon" />, run: toggleTheme },
];

function editorCommands(): readonly PaletteItem[] {
  const prefs = editorPrefs.get();
  const switches = [
    ['행 번호', prefs.lineNumbers, toggleLineNumbers],
    ['바뀐 줄 표시', prefs.changeMarks, toggleChangeMarks],
    ['지금 줄 표시', prefs.activeLine, toggleActiveLine],
    ['집중', prefs.focus, toggleFocus],
    ['타자기', prefs.typewriter, toggleTypewriter],
  ] as const;
  return switches.map(([name, isOn, run]) => ({
    group: '명령',
    label: `${name} ${isOn ? '끄기' : '켜기'}`,
    hint: '스크롤',
    icon: <Icon id="outline" />,
    run,
  }));
}

const changeVault = (name: string): PaletteItem => ({
  group: '명령',
  label: '볼트 바꾸기',
  hint: name && `지금: ${name}`,
  icon: <Icon id="columns" />,
  run: () => openFromSide(closeVault),
});

function modeCommands(isReady: boolean): readonly PaletteItem[] {
  const { views, commands } = modeRegistry.get();
  return [
    ...(isReady ? views.map(({ id, name }) => openInMain('모드', id, name)) : []),
    ...commands.map((command) => ({
      group: '모드',
      label: command.name,
      hint: command.hint ?? command.owner,
      icon: <SlotIcon />,
      run: () => command.run(),
    })),
  ];
}
