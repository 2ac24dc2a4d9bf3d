import { useState } from 'react';

import { scrollTitle } from '~/grammar/scroll-names';
import { Icon } from '~/ui/icon';
import type { ChangeCounts, WorkingChange } from '~/vault/versions/working-changes';
import { openHistoryDialog } from '~/workspace/history-request';

import { openFromList } from '../panes/pane-focus';
import { LineCounts } from './line-counts';

interface ChangeRowProps {
  readonly change: WorkingChange;
  readonly counts: ChangeCounts | undefined;
  /** The scroll is the one in the focused pane. */
  readonly active: boolean;
  readonly onDiscard: () => void;
}

/** A changed scroll, with the ways to look at the change and to undo it. */
export function ChangeRow({ change, counts, active, onDiscard }: ChangeRowProps) {
  const { kind, path, oldPath, from } = change;
  const title = scrollTitle(path);
  const name = oldPath === undefined ? title : `${scrollTitle(oldPath)} → ${title}`;
  return (
    <div className="vk-item vk-change" aria-current={active || undefined}>
      <button
        type="button"
        title={oldPath === undefined ? path : `${oldPath} → ${path}`}
        disabled={kind === 'removed'}
        onClick={() => openFromList(path)}
      >
        <span>{name}</span>
      </button>
      <DiscardButton name={name} onDiscard={onDiscard} />
      <button
        type="button"
        className="vk-button is-quiet"
        title="고치기 전과 견주기"
        onClick={() => openHistoryDialog(path, from || null)}
      >
        <span className="vk-unseen">{name} 견주기</span>
        <ChangeBadge kind={kind} counts={counts} />
      </button>
    </div>
  );
}

function ChangeBadge({
  kind,
  counts,
}: Pick<ChangeRowProps, 'counts'> & Pick<WorkingChange, 'kind'>) {
  if (kind === 'renamed') return '이름';
  if (kind === 'added' && counts?.added === 0) return '새로';
  return <LineCounts counts={counts} />;
}

/** Asks by changing its own words: only a second press undoes the change. */
function DiscardButton({
  name,
  onDiscard,
}: {
  readonly name: string;
  readonly onDiscard: () => void;
}) {
  const [armed, setArmed] = useState(false);
  const press = () => {
    setArmed(!armed);
    if (armed) onDiscard();
  };
  return (
    <button
      type="button"
      className={`vk-button ${armed ? 'is-danger' : 'is-icon'}`}
      title="고치기 전으로 되돌리기"
      aria-label={armed ? undefined : `${name} 되돌리기`}
      onClick={press}
      onBlur={() => setArmed(false)}
      // A finger leaves after each press.
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setArmed(false)}
    >
      {armed ? '되돌리기?' : <Icon id="undo" />}
    </button>
  );
}
