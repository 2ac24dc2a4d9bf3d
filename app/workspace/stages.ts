import { desktopShell } from '~/base/desktop-door';
import type { RailIconId } from '~/ui/icon-drawings';

interface StageShape {
  readonly id: string;
  readonly name: string;
  /** A hint of what one does there. */
  readonly verb: string;
  readonly icon: RailIconId;
  /** Belongs to the daily round, which the rail shows before its first separator. */
  readonly ritual: boolean;
  /** Only the desktop shell has it. */
  readonly desktop: boolean;
}

// A stage is a row here and a page in the shell's table of stage pages.
const stages = [
  {
    id: 'book',
    name: '퀘스트',
    verb: '무엇을 할지',
    icon: 'planner',
    ritual: true,
    desktop: false,
  },
  {
    id: 'calendar',
    name: '캘린더',
    verb: '언제 할지',
    icon: 'calendar',
    ritual: true,
    desktop: false,
  },
  { id: 'scroll', name: '스크롤', verb: '적는다', icon: 'scrolls', ritual: true, desktop: false },
  {
    id: 'servants',
    name: '서번트',
    verb: '사역마',
    icon: 'servants',
    ritual: false,
    desktop: false,
  },
  { id: 'market', name: '시세', verb: '장을 본다', icon: 'market', ritual: false, desktop: true },
  { id: 'flow', name: 'Flow', verb: '듣는다', icon: 'flow', ritual: false, desktop: false },
  { id: 'web', name: '웹', verb: '같이 본다', icon: 'web', ritual: false, desktop: true },
] as const satisfies readonly StageShape[];

export type StageId = (typeof stages)[number]['id'];

export interface Stage extends StageShape {
  readonly id: StageId;
}

/** The places of the workspace, in their order. */
export const stageList: readonly Stage[] = stages;

export const stageById = (id: unknown): Stage | undefined =>
  stageList.find((stage) => stage.id === id);

export const isStageId = (id: unknown): id is StageId => stageById(id) !== undefined;

/** Whether the stage can be used in this window. */
export const stageAvailable = (stage: Stage): boolean =>
  !stage.desktop || desktopShell() !== undefined;
