import { useMemo } from 'react';

import { dayName, weekdayLetters } from '~/grammar/days';
import { shownTitle } from '~/grammar/line-marks';
import { journalPath } from '~/grammar/places';
import { scrollTitle } from '~/grammar/scroll-names';
import { folderOf } from '~/grammar/vault-paths';
import { questBoxes } from '~/notes/quest-box';
import { ReadingVault } from '~/notes/reading-vault';
import { arrivalStore, syncStateStore, type SyncState } from '~/sync/wiring/sync-state';
import { Icon } from '~/ui/icon';
import { relativeTime, useNow } from '~/ui/relative-time';
import { runAction } from '~/ui/run-action';
import { modifiedTimes } from '~/vault/files/file-times';
import { indexEntries, noteIndexState } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';
import { openTodayJournal } from '~/workspace/journal';
import { newScroll } from '~/workspace/new-scroll';
import { openScroll, useFocusedTabs } from '~/workspace/tabs/tabs';

import { journalsBefore, questCounts } from './journal-days';
import { recentScrolls, recentScrollsToCome } from './recent-scrolls';

import './scroll-home.css';

const recentRows = 6;
const journalRows = 7;
const questRows = 5;

/** What a pane shows that has no tab: today, and the ways back into the writing. */
export function ScrollHome() {
  const now = useNow();
  const date = new Date(now);
  const today = journalPath(date);
  return (
    <div className="vk-home">
      <div className="vk-home-column">
        <header>
          <h1>
            {dayName(date)} <span>{weekdayLetters[date.getDay()]}요일</span>
          </h1>
          <button className="vk-button" onClick={() => void runAction('새 스크롤', newScroll)}>
            <Icon id="filePlus" />새 스크롤
          </button>
        </header>
        <TodayCard path={today} />
        <RecentSection today={today} now={now} />
        <JournalSection today={today} />
      </div>
    </div>
  );
}

function TodayCard({ path }: { readonly path: string }) {
  const exists = vaultState.use(({ files }) => files.includes(path));
  noteIndexState.use();
  const quests = indexEntries().get(path)?.quests ?? [];
  const { done, all } = questCounts(path);
  const isArriving = arrivalStore.use();
  const isComing = syncStateStore.use(isUnderWay);
  const invitation = !isArriving
    ? '아직 비어 있어요 — 눌러서 오늘을 시작하기'
    : isComing
      ? '계정에서 글을 받는 중이에요 — 눌러서 먼저 써도 돼요'
      : '계정의 글이 아직 오지 않았어요 — 눌러서 먼저 써도 돼요';
  return (
    <button className="vk-today" onClick={openTodayJournal}>
      <span className="vk-today-head">
        <b>오늘 일지</b>
        {all > 0 && (
          <small>
            할 일 {done} / {all}
          </small>
        )}
      </span>
      {quests.slice(0, questRows).map(({ line, title, status }) => (
        <span key={line} className={`vk-today-quest is-${status}`}>
          <i className={questBoxes[status].className} />
          <span className={status === 'done' ? 'vk-done' : undefined}>{shownTitle(title)}</span>
        </span>
      ))}
      {all > questRows && <small>외 {all - questRows}개</small>}
      {all === 0 && (
        <span className="vk-empty">
          {exists ? '오늘 일지에는 할 일이 아직 없어요 — 눌러서 이어 쓰기' : invitation}
        </span>
      )}
    </button>
  );
}

/** Whether files are on their way from the account, as far as this device can tell. */
const isUnderWay = (state: SyncState): boolean =>
  state.phase === 'connecting' ||
  (state.phase === 'on' && !state.offline && state.status.phase !== 'error');

interface RecentSectionProps {
  readonly today: string;
  readonly now: number;
}

function RecentSection({ today, now }: RecentSectionProps) {
  const files = vaultState.use((vault) => vault.files);
  const times = modifiedTimes.use();
  const { recent: opened } = useFocusedTabs();
  const isRead = noteIndexState.use(({ ready }) => ready);
  const { recent, toCome } = useMemo(() => {
    const written = { files, opened, times, today };
    return isRead
      ? { recent: recentScrolls(written, recentRows), toCome: 0 }
      : recentScrollsToCome(written, recentRows);
  }, [files, opened, times, today, isRead]);
  if (recent.length + toCome === 0) return null;
  return (
    <section aria-label="이어 쓰기">
      <h2>이어 쓰기</h2>
      {recent.map((path) => {
        const time = times.get(path);
        const about = [folderOf(path), time === undefined ? '' : relativeTime(time, now)];
        return (
          <button key={path} className="vk-item" title={path} onClick={() => openScroll(path)}>
            <span>{scrollTitle(path)}</span>
            <small>{about.filter(Boolean).join(' · ')}</small>
          </button>
        );
      })}
      {toCome > 0 && (
        <div className="vk-home-coming" style={{ '--rows': toCome }}>
          <ReadingVault />
        </div>
      )}
    </section>
  );
}

function JournalSection({ today }: { readonly today: string }) {
  noteIndexState.use();
  const files = vaultState.use((vault) => vault.files);
  const days = useMemo(() => journalsBefore(today, files), [today, files]);
  if (days.length === 0) return null;
  return (
    <section aria-label="지난 일지">
      <h2>지난 일지</h2>
      {days.slice(0, journalRows).map(({ path, date }) => {
        const { done, all } = questCounts(path);
        return (
          <button key={path} className="vk-item" title={path} onClick={() => openScroll(path)}>
            <span>
              {dayName(date)} {weekdayLetters[date.getDay()]}
            </span>
            {all > 0 && (
              <small className={done === all ? 'is-met' : undefined}>
                할 일 {done} / {all}
              </small>
            )}
          </button>
        );
      })}
    </section>
  );
}
