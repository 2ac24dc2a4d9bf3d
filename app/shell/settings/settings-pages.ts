import type { ComponentType } from 'react';

import { workBridge } from '~/base/work-door';
import type { UiIconId } from '~/ui/icon-drawings';

import { EditorPage } from './editor-page';
import { FontsPage } from './fonts-page';
import { LooksPage } from './looks-page';
import { ModesPage } from './modes-page';
import { RailPage } from './rail-page';
import { ServantsPage } from './servants-page';
import { WorkPage } from './work-page';

interface SettingsPage {
  readonly id: string;
  readonly name: string;
  /** What is found there, in a few words. */
  readonly note: string;
  readonly icon: UiIconId;
  readonly Page: ComponentType;
}

/** The pages of the settings dialog, in their order. */
export const settingsPages: readonly SettingsPage[] = [
  {
    id: 'looks',
    name: '모양',
    note: '칸 모양 · 강조색 · 효과음 · 테마 · 스니펫',
    icon: 'droplet',
    Page: LooksPage,
  },
  {
    id: 'rail',
    name: '레일',
    note: '단추 켜고 끄기 · 순서 · 구분선',
    icon: 'sidebarLeft',
    Page: RailPage,
  },
  {
    id: 'fonts',
    name: '글꼴',
    note: '인터페이스 · 본문 · 고정폭',
    icon: 'type',
    Page: FontsPage,
  },
  {
    id: 'editor',
    name: '편집기',
    note: '글 모양 · 기호 입력 · 집중 · 타자기 · 행 번호',
    icon: 'pencil',
    Page: EditorPage,
  },
  {
    id: 'servants',
    name: '서번트',
    note: '모두에게 같은 것 — 수다 · 말하는 모습',
    icon: 'duet',
    Page: ServantsPage,
  },
  {
    id: 'modes',
    name: '모드',
    note: '꽂아 쓰는 기능',
    icon: 'puzzle',
    Page: ModesPage,
  },
  ...(workBridge()
    ? [
        {
          id: 'work',
          name: '작업',
          note: '이 PC 의 Claude 세션을 서번트에게 이어 주기',
          icon: 'task' as const,
          Page: WorkPage,
        },
      ]
    : []),
];
