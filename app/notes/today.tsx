import { useMemo } from 'react';

import { minutesToClock, toDayKey } from '~/grammar/days';
import type { PlacedQuest } from '~/grammar/projects';
import { useMinuteNow } from '~/ui/relative-time';
import { openScrollAtLine } from '~/workspace/line-jump';
import { switchStage } from '~/workspace/stage-switch';

import { chooseInBook } from './book/book-view';
import { dayOccurrences, isQuest, type CalendarLine } from './calendar/occurrences';
import { QuestCheck } from './quest-check';
import { useQuests } from './quests/placed-lines';
import { freshQuests, useQuestActions } from './quests/quest-actions';
import { isLiveQuest, isOpenQuest } from './quests/quest-order';

import './today.css';

/** What matters today, for the right sidebar. */
export function TodayView() {
  const { quests, schedules, ready } = useQuests();
  const fresh = freshQuests.use();
  const now = new Date(useMinuteNow());
  const today = toDayKey(now);
  const live = useMemo(() => [...quests, ...schedules].filter(isLiveQuest), [quests, schedules]);

  const isOverdue = (quest: PlacedQuest) =>
    quest.repeat === null &&
    quest.date !== null &&
    quest.date < today &&
    // What was ticked a moment ago stays until its ink is dry.
    (isOpenQuest(quest) || fresh.has(quest.key));
  const liveQuests = quests.filter(isLiveQuest);
  const groups = [
    {
      title: '진행 중',
      rows: liveQuests
        .filter(({ status }) => status === 'doing')
        .map((item) => ({ item, note: item.time })),
    },
    {
      title: '기한 지남',
      rows: liveQuests
        .filter(isOverdue)
        .map((item) => ({ item, note: item.date?.slice(5), late: true })),
    },
    {
      title: '오늘',
      rows: dayOccurrences(live, now)
        .filter(({ status }) => status !== 'doing')
        .map(({ source: item, start }) => ({
          item,
          note: start !== null && minutesToClock(start),
        })),
    },
  ].filter(({ rows }) => rows.length > 0);

  if (ready && groups.length === 0) {
    return (
      <div className="vk-today-list">
        <p className="vk-empty">
          오늘은 비어 있어요. 스크롤의 줄에{' '}
          <b>
            %{now.getMonth() + 1}-{now.getDate()}
          </b>{' '}
          처럼 날짜를 붙이면 여기 모여요.
        </p>
      </div>
    );
  }
  return (
    <div className="vk-today-list">
      {groups.map(({ title, rows }) => (
        <section key={title} aria-label={title}>
          <h3>{title}</h3>
          {rows.map((row) => (
            <TodayRow key={row.item.key} {...row} />
          ))}
        </section>
      ))}
      <button type="button" className="vk-button is-quiet" onClick={openBook}>
        퀘스트에서 보기
      </button>
    </div>
  );
}

function openBook(): void {
  chooseInBook('today');
  switchStage('book');
}

interface TodayRowProps {
  readonly item: CalendarLine;
  readonly note?: string | null | false | undefined;
  readonly late?: boolean;
}

function TodayRow({ item, note, late = false }: TodayRowProps) {
  const { title, path, line, raw } = item;
  const isDone = isQuest(item) && item.status === 'done';
  const states = [isQuest(item) && `is-${item.status}`, late && 'is-late'];
  return (
    <div className={['vk-item', ...states].filter(Boolean).join(' ')}>
      {isQuest(item) ? <TodayCheck quest={item} /> : <i className="vk-dot" />}
      <button
        type="button"
        title={`${path} 열기`}
        onClick={() => openScrollAtLine(path, line, raw)}
      >
        <span className={isDone ? 'vk-done' : undefined}>{title || '(제목 없음)'}</span>
      </button>
      {note && <time>{note}</time>}
    </div>
  );
}

/** Where a tick fails, the box stays as it is. */
function TodayCheck({ quest }: { readonly quest: PlacedQuest }) {
  const { busy, toggle } = useQuestActions(quest);
  return <QuestCheck status={quest.status} busy={busy} onToggle={() => void toggle()} />;
}
