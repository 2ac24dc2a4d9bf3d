import type { ComponentType } from 'react';

import type { ServantRecord } from '~/guild/people/servant-record';

import { BrainTab } from './brain-tab';
import { CharacterTab } from './character-tab';
import { MemoryTab } from './memory-tab';

interface SheetTab {
  readonly id: string;
  readonly label: string;
  /** Stands with those after it at the other end of the strip. */
  readonly apart?: true;
  readonly Panel: ComponentType<{ readonly servant: ServantRecord }>;
}

/** What can be set about a servant, in the order of the strip. A tab is a row here. */
export const sheetTabs: readonly SheetTab[] = [
  { id: 'character', label: '캐릭터', Panel: CharacterTab },
  { id: 'memory', label: '기억', Panel: MemoryTab },
  { id: 'brain', label: '두뇌', apart: true, Panel: BrainTab },
];
