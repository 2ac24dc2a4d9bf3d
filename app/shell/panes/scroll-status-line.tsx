import { editorStatus } from '~/workspace/editor-status';
import { appSettings } from '~/workspace/settings';

import './scroll-status-line.css';

const modeLabels = {
  normal: 'NORMAL',
  insert: 'INSERT',
  select: 'SELECT',
  command: 'COMMAND',
} as const;

/** Without a goal, this many characters count as a long scroll. */
const longScroll = 2_000;

const counted = (count: number): string => count.toLocaleString('ko');

interface ScrollStatusLineProps {
  readonly path: string;
  readonly group: string;
  readonly focused: boolean;
}

/** Under a scroll: where the cursor is, and how much is written. */
export function ScrollStatusLine({ path, group, focused }: ScrollStatusLineProps) {
  const status = editorStatus.use((all) => (all[group]?.path === path ? all[group] : undefined));
  const goal = appSettings.use((settings) => settings.goal);
  const { line = 1, col = 1, lines = 1, chars = 0, mode = 'normal' } = status ?? {};
  const heat = Math.min(1, chars / (goal || longScroll)).toFixed(3);
  return (
    <footer
      className="vk-scroll-status"
      aria-label="스크롤 상태"
      data-focused={focused || undefined}
      style={{ '--heat': heat }}
    >
      <span className="vk-mode">{modeLabels[mode]}</span>
      <span title={`${line}행 ${col}열 · 전체 ${lines}줄`}>
        {line}:{col}
      </span>
      {goal > 0 ? (
        <GoalCount chars={chars} goal={goal} />
      ) : (
        <span className="vk-scroll-count" title="글자 수 — 목표는 설정에서 정해요">
          LEN <b>{counted(chars)}</b>
        </span>
      )}
    </footer>
  );
}

function GoalCount({ chars, goal }: { readonly chars: number; readonly goal: number }) {
  const percent = Math.min(100, Math.round((chars / goal) * 100));
  const isMet = chars >= goal;
  return (
    <>
      <i
        className={isMet ? 'vk-progress is-met' : 'vk-progress'}
        role="progressbar"
        aria-label="글자 목표"
        aria-valuenow={percent}
        style={{ '--at': `${percent}%` }}
      />
      <span
        className={isMet ? 'is-met' : undefined}
        title={`글자 목표 ${counted(goal)}자 중 ${percent}% — 목표는 설정에서`}
      >
        <b>{counted(chars)}</b>/{counted(goal)}
      </span>
    </>
  );
}
