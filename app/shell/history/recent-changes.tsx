import { useEffect, useMemo, useState } from 'react';

import { errorText } from '~/base/error-text';
import { servantsFolder } from '~/grammar/places';
import { scrollTitle } from '~/grammar/scroll-names';
import { folderOf, isWithin } from '~/grammar/vault-paths';
import { announce } from '~/ui/announce';
import { useKeptFocus } from '~/ui/kept-focus';
import { LineField } from '~/ui/line-field';
import { LongList } from '~/ui/long-list';
import { notice } from '~/ui/notices';
import { Progress } from '~/ui/progress';
import { fullTime, relativeTime, useNow } from '~/ui/relative-time';
import { loadModifiedTimes, modifiedTimes } from '~/vault/files/file-times';
import { vaultState } from '~/vault/session';
import { commitVersion } from '~/vault/versions/commit';
import { versionsStore } from '~/vault/versions/version-log';
import {
  discardChange,
  type ChangeCounts,
  type WorkingChange,
} from '~/vault/versions/working-changes';
import { useLeftDraft } from '~/workspace/left-draft';
import { useFocusedTabs } from '~/workspace/tabs/tabs';

import { openFromList } from '../panes/pane-focus';
import { changeKey, isRecordable, sumCounts, useCounts, useWorkingChanges } from './change-list';
import { ChangeRow } from './change-row';
import { LineCounts } from './line-counts';

import './recent-changes.css';

/** The most scrolls that are listed because they were opened lately. */
const mostOpened = 12;

interface ScrollRow {
  readonly key: string;
  readonly path: string;
  readonly change: WorkingChange | undefined;
}

/** Stands for rows that few look for, until the user unfolds it. */
interface FoldRow {
  readonly key: string;
  readonly folded: number;
}

type Row = ScrollRow | FoldRow;

const keyOf = ({ key }: Row): string => key;

const servantsFold = '서번트가 쓴 글';
const trashFold = '휴지통';

/** What was opened lately and what changed since the last version, with the way to record the next. */
export function RecentChanges() {
  const changes = useWorkingChanges();
  const counts = useCounts(changes);
  const hasNews = changes.some(isRecordable);
  const [unfolded, setUnfolded] = useState<readonly string[]>([]);
  const rows = useRows(changes, unfolded);
  const { file: active } = useFocusedTabs();
  const error = versionsStore.use((versions) => versions.error);
  const [failure, setFailure] = useState<string | null>(null);
  // When everything is recorded, the field for that goes.
  const place = useKeptFocus<HTMLElement>('.vk-changes-list button');

  const discard = async (change: WorkingChange) => {
    setFailure(null);
    try {
      const path = await discardChange(change);
      if (change.trashed !== undefined) tellBack(change.path, path);
      else if (change.oldPath === undefined) announce('고치기 전으로 되돌렸어요');
      else announce('원래 이름과 자리로 되돌렸어요');
    } catch (reason) {
      setFailure(errorText(reason));
    }
  };
  return (
    <section ref={place} className="vk-changes" aria-label="변경 사항">
      <ChangesHead lines={hasNews ? sumCounts(counts) : null} />
      {hasNews && <CommitField />}
      {(failure ?? error) && (
        <p className="vk-error" role="alert">
          {failure ?? error}
        </p>
      )}
      <div className="vk-side-list vk-changes-list">
        <LongList
          items={rows}
          keyOf={keyOf}
          row={(row) => {
            if ('folded' in row) {
              const isOpen = unfolded.includes(row.key);
              const others = unfolded.filter((fold) => fold !== row.key);
              return (
                <button
                  type="button"
                  className="vk-item"
                  aria-expanded={isOpen}
                  onClick={() => setUnfolded(isOpen ? others : [...others, row.key])}
                >
                  <span>{row.key}</span>
                  <small>{row.folded}</small>
                </button>
              );
            }
            const { key, path, change } = row;
            return change ? (
              <ChangeRow
                change={change}
                counts={counts.get(key)}
                active={key === active}
                onDiscard={() => void discard(change)}
              />
            ) : (
              <OpenedRow path={path} active={path === active} />
            );
          }}
        />
        {rows.length === 0 && <p className="vk-empty">연 스크롤과 고친 스크롤이 여기 보여요.</p>}
      </div>
    </section>
  );
}

/** A scroll that came back may have no row here any more. */
function tellBack(before: string, path: string): void {
  const told = `${scrollTitle(before)} 되돌렸어요`;
  const [old, now] = [before, path].map(scrollTitle);
  notice(old === now ? told : `${told} — 같은 이름이 있어서 '${now}' 이름으로 뒀어요.`);
}

/**
 * The scrolls opened last, then what went to the trash, what else the user changed, what servants wrote, and what has
 * been in the trash since before the last version.
 */
function useRows(changes: readonly WorkingChange[], unfolded: readonly string[]): readonly Row[] {
  const files = vaultState.use((vault) => vault.files);
  const { recent } = useFocusedTabs();
  const rows = useMemo(() => {
    const left = new Map(changes.map((change) => [changeKey(change), change]));
    const opened = recent
      .filter((path) => left.has(path) || files.includes(path))
      .slice(0, mostOpened)
      .map((path) => {
        const change = left.get(path);
        left.delete(path);
        return { key: path, path, change };
      });
    const others = [...left].map(([key, change]) => ({ key, path: change.path, change }));
    const gone = others.filter(({ change }) => change.trashed !== undefined && !change.isOld);
    const old = others.filter(({ change }) => change.isOld);
    const there = others.filter(({ change }) => change.trashed === undefined);
    const own = there.filter(({ path }) => !isWithin(path, servantsFolder));
    const written = there.filter(({ path }) => isWithin(path, servantsFolder));
    const fold = (key: string, folded: readonly ScrollRow[], least: number): readonly Row[] => {
      if (folded.length < least) return folded;
      return [{ key, folded: folded.length }, ...(unfolded.includes(key) ? folded : [])];
    };
    return [
      ...opened,
      ...gone,
      ...own,
      ...fold(servantsFold, written, 2),
      ...fold(trashFold, old, 1),
    ];
  }, [changes, recent, files, unfolded]);
  useEffect(() => {
    void loadModifiedTimes(
      rows.flatMap((row) => ('folded' in row || row.change ? [] : [row.path])),
    );
  }, [rows]);
  return rows;
}

/** `lines` are those of all changes; null when there are none. */
function ChangesHead({ lines }: { readonly lines: ChangeCounts | null }) {
  const last = versionsStore.use((versions) => versions.log.at(-1));
  const now = useNow();
  return (
    <header>
      <h3>변경 사항</h3>
      {lines && <LineCounts counts={lines} />}
      {last && <small title={fullTime(last.at)}>기록 {relativeTime(last.at, now)}</small>}
    </header>
  );
}

/** Records a version. What failed is told below, by the history itself. */
function CommitField() {
  const busy = versionsStore.use((versions) => versions.busy);
  const recorded = versionsStore.use((versions) => versions.recorded);
  const [message, setMessage] = useLeftDraft('message');
  const [firstMessage] = useState(message);
  const [emptied, setEmptied] = useState(0);

  const empty = () => {
    setMessage('');
    setEmptied((times) => times + 1);
  };
  const commit = async () => {
    const version = await commitVersion(message).catch(() => null);
    if (!version) return;
    announce('기록했어요');
    empty();
  };
  return (
    <div className="vk-commit">
      <LineField
        key={emptied}
        label="기록 메시지"
        placeholder="기록 메시지 (Ctrl+Enter)"
        value={emptied > 0 ? '' : firstMessage}
        focused={emptied > 0}
        onType={setMessage}
        onSubmit={commit}
        onCancel={empty}
      />
      <button
        type="button"
        className="vk-button is-primary"
        title="기록 (Ctrl+Enter)"
        disabled={busy}
        onClick={() => void commit()}
      >
        기록
      </button>
      {busy && <Progress label="기록하는 중" share={recorded} />}
    </div>
  );
}

function OpenedRow({ path, active }: { readonly path: string; readonly active: boolean }) {
  const time = modifiedTimes.use((times) => times.get(path));
  const now = useNow();
  return (
    <button
      type="button"
      className="vk-item"
      title={path}
      aria-current={active || undefined}
      onClick={() => openFromList(path)}
    >
      <span>
        {scrollTitle(path)} <small>{folderOf(path)}</small>
      </span>
      {time !== undefined && <small title={fullTime(time)}>{relativeTime(time, now)}</small>}
    </button>
  );
}
