import { useMemo, type ReactNode } from 'react';

import { toDayKey } from '~/grammar/days';
import { shownTitle } from '~/grammar/line-marks';
import type { PlacedQuest } from '~/grammar/projects';
import type { QuestStatus } from '~/grammar/list-lines';
import { LongList } from '~/ui/long-list';
import { useNow } from '~/ui/relative-time';
import { openScrollAtLine } from '~/workspace/line-jump';

import { chooseInBook } from './book/book-view';
import { isQuest } from './calendar/occurrences';
import { QuestCheck } from './quest-check';
import { lateWord, readAloud } from './row-names';
import { useAimedPresses } from './quests/aimed-presses';
import { useQuestsBeside } from './quests/placed-lines';
import { freshQuests, useQuestActions } from './quests/quest-actions';
import { ReadingVault } from './reading-vault';
import { todayRows, type TodayItem } from './today-rows';

import './today.css';

const keyOf = ({ key }: { readonly key: string }): string => key;

/** What matters today, for the right sidebar. */
export function TodayView() {
  const { quests, schedules, ready } = useQuestsBeside();
  const fresh = freshQuests.use();
  const today = toDayKey(useNow());
  const rows = useMemo(
    () => todayRows({ quests, schedules }, fresh, today),
    [quests, schedules, fresh, today],
  );
  const onClickCapture = useAimedPresses(rows, ready);

  if (ready && rows.length === 0) {
    const [, month, day] = today.split('-').map(Number);
    return (
      <div className="vk-today-list">
        <p className="vk-empty">
          오늘은 비어 있어요. 스크롤의 줄에{' '}
          <b>
            %{month}-{day}
          </b>
          &nbsp;처럼 날짜를 붙이면 여기 모여요.
        </p>
      </div>
    );
  }
  return (
    <div className="vk-today-list" onClickCapture={onClickCapture}>
      <LongList
        items={rows}
        keyOf={keyOf}
        isTitle={(row) => 'title' in row}
        arrowKeys
        row={(row, { tabIndex }) => {
          if ('title' in row) return <h2 tabIndex={tabIndex}>{row.title}</h2>;
          const { item, note, late } = row;
          const place = { note, late, tabIndex };
          if (isQuest(item)) return <TodayQuest item={item} {...place} />;
          return <TodayLine item={item} {...place} mark={<i className="vk-dot" />} />;
        }}
      />
      {ready ? (
        <button type="button" className="vk-button is-quiet" onClick={() => chooseInBook('today')}>
          퀘스트에서 보기
        </button>
      ) : (
        <ReadingVault />
      )}
    </div>
  );
}

interface TodayLineProps extends Omit<TodayItem, 'key'> {
  readonly tabIndex: 0 | -1;
  readonly status?: QuestStatus;
  /** What stands before the name. */
  readonly mark: ReactNode;
}

function TodayLine({ item, note, late, tabIndex, status, mark }: TodayLineProps) {
  const { title, path, line, raw } = item;
  const states = [status && `is-${status}`, late && 'is-late'];
  return (
    <div className={['vk-item', ...states].filter(Boolean).join(' ')}>
      {mark}
      <button
        type="button"
        title={`${path} 열기`}
        aria-label={readAloud(title, [note, late && lateWord])}
        tabIndex={tabIndex}
        onClick={() => openScrollAtLine(path, line, raw)}
      >
        <span className={status === 'done' ? 'vk-done' : undefined}>{shownTitle(title)}</span>
      </button>
      {note !== null && <time>{note}</time>}
    </div>
  );
}

interface TodayQuestProps extends Omit<TodayLineProps, 'status' | 'mark'> {
  readonly item: PlacedQuest;
}

/** Where a tick fails, the box goes back to what it was. */
function TodayQuest(props: TodayQuestProps) {
  const { status, busy, toggle } = useQuestActions(props.item);
  const check = (
    <QuestCheck
      quest={props.item}
      status={status}
      busy={busy}
      tabIndex={props.tabIndex}
      onToggle={() => void toggle()}
    />
  );
  return <TodayLine {...props} status={status} mark={check} />;
}
