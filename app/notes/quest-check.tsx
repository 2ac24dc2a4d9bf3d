import { useState, type MouseEvent } from 'react';

import { shownTitle } from '~/grammar/line-marks';
import type { QuestStatus } from '~/grammar/list-lines';
import type { PlacedQuest } from '~/grammar/projects';

import { boxName, questBoxes } from './quest-box';

import './quest-check.css';

interface QuestCheckProps {
  /** Whose box it is. */
  readonly quest: Pick<PlacedQuest, 'title'>;
  readonly status: QuestStatus;
  readonly busy?: boolean;
  readonly title?: string;
  /** In a list of which the Tab key reaches only one row. */
  readonly tabIndex?: 0 | -1;
  readonly onToggle: () => void;
  /** The other button of the mouse, or a long press. */
  readonly onDoing?: () => void;
}

/** The box of a quest outside its scroll. What was ticked here is seen being written. */
export function QuestCheck(props: QuestCheckProps) {
  const { quest, status, busy = false, title, tabIndex, onToggle, onDoing } = props;
  const [ticked, setTicked] = useState(false);
  const { className, checked, cue } = questBoxes[status];
  const isFresh = ticked && status === 'done';
  return (
    <button
      type="button"
      role="checkbox"
      className={isFresh ? `${className} is-fresh` : className}
      aria-checked={checked}
      aria-label={`${shownTitle(quest.title)} ${boxName}`}
      data-sfx={cue}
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
