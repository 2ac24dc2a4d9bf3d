import { useState, type MouseEvent } from 'react';

import type { QuestStatus } from '~/grammar/quest-lines';

import './quest-check.css';

interface QuestCheckProps {
  readonly status: QuestStatus;
  readonly busy?: boolean;
  readonly title?: string;
  /** In a list of which the Tab key reaches only one row. */
  readonly tabIndex?: 0 | -1;
  readonly onToggle: () => void;
  /** The other button of the mouse, or a long press. */
  readonly onDoing?: () => void;
}

const faces = {
  todo: { state: '', checked: false },
  doing: { state: ' is-half', checked: 'mixed' },
  done: { state: ' is-on', checked: true },
} as const;

/** The box of a quest outside its scroll. What was ticked here is seen being written. */
export function QuestCheck(props: QuestCheckProps) {
  const { status, busy = false, title, tabIndex, onToggle, onDoing } = props;
  const [ticked, setTicked] = useState(false);
  const { state, checked } = faces[status];
  const isFresh = ticked && status === 'done';
  return (
    <button
      type="button"
      role="checkbox"
      className={`vk-check${state}${isFresh ? ' is-fresh' : ''}`}
      aria-checked={checked}
      aria-label={status === 'done' ? '완료 취소' : '완료'}
      title={title}
      tabIndex={tabIndex}
      // Not disabled: the focus stays.
      aria-disabled={busy || undefined}
      // It is pressed, never dragged.
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        if (busy) return;
        setTicked(status !== 'done');
        onToggle();
      }}
      onContextMenu={
        onDoing &&
        ((event: MouseEvent) => {
          event.preventDefault();
          event.stopPropagation();
          onDoing();
        })
      }
      onAnimationEnd={(event) => event.animationName === 'vk-dry' && setTicked(false)}
    />
  );
}
