import type { ComponentType } from 'react';

import type { ServantRecord } from '~/guild/people/servant-record';

import { BrainTab } from './brain-tab';
import { CharacterTab } from './character-tab';
import { MemoryTab } from './memory-tab';
import { SearchesTab } from './searches-tab';
import { SightTab } from './sight-tab';
import { ThoughtsTab } from './thoughts-tab';
import { VoiceTab } from './voice-tab';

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
  { id: 'thoughts', label: '생각', Panel: ThoughtsTab },
  { id: 'searches', label: '찾아본 것', Panel: SearchesTab },
  { id: 'sight', label: '시각', Panel: SightTab },
  { id: 'memory', label: '기억', Panel: MemoryTab },
  { id: 'voice', label: '목소리', apart: true, Panel: VoiceTab },
  { id: 'brain', label: '두뇌', Panel: BrainTab },
];
