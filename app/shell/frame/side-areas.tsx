import { CrashScreen } from '~/ui/crash-screen';
import { modeRegistry } from '~/workspace/mode-registry';
import { shellStore } from '~/workspace/shell-state';
import { stageById } from '~/workspace/stages';

import { DockView } from '../panes/tab-columns';
import { StageSide } from '../pages/stage-pages';
import { useSidePhase } from './side-phase';

import './side-areas.css';

// A folded side stays drawn, hidden by the style sheet from eyes, keys and screen readers alike:
// it opens at once, and a search or a scroll position in it is still there.

/** The list of the current stage. */
export function LeftSidebar() {
  const stage = shellStore.use((shell) => shell.stage);
  return (
    <aside className="vk-left" aria-label={`${stageById(stage)?.name ?? ''} 목록`}>
      <CrashScreen part={stage}>
        <StageSide id={stage} />
      </CrashScreen>
    </aside>
  );
}

/** The modules beside the scrolls. */
export function RightSidebar() {
  const phase = useSidePhase();
  const views = modeRegistry.use((registry) => registry.views);
  return (
    <aside className="vk-right" aria-label="오른쪽 사이드바">
      {phase === 'ready' && <DockView views={views} />}
      {phase === 'none' && (
        <p className="vk-empty vk-dock-empty">볼트를 열면 모듈이 여기에 보여요.</p>
      )}
    </aside>
  );
}
