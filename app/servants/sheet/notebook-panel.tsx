import {
  musingActLabels,
  notebookEntries,
  notebookFile,
  type NotebookEntry,
} from '~/guild/musings/notebook';

import { shortAgo } from './short-ago';

interface NotebookPanelProps {
  readonly servantId: string;
  readonly now: number;
}

const mostShown = 6;

/** What the servant did by itself, the newest first. */
export function NotebookPanel({ servantId, now }: NotebookPanelProps) {
  const entries = notebookEntries(notebookFile.store.use(), servantId);
  const older = entries.slice(mostShown);
  const itemOf = (entry: NotebookEntry) => <Entry key={entry.id} entry={entry} now={now} />;
  return (
    <>
      <h4>
        수첩{' '}
        <small>
          {entries.length > 0
            ? '바람을 혼자 해서 남긴 것'
            : '알고 싶음 · 재미가 마르면 혼자 오늘 일지를 읽거나 끄적여요'}
        </small>
      </h4>
      {entries.slice(0, mostShown).map(itemOf)}
      {older.length > 0 && (
        <details className="vk-rest">
          <summary>지난 수첩 {older.length}개</summary>
          {older.map(itemOf)}
        </details>
      )}
    </>
  );
}

function Entry({ entry, now }: { readonly entry: NotebookEntry; readonly now: number }) {
  const { act, at, text, path, url, want, share } = entry;
  const told = storyOf(entry);
  return (
    <details className="vk-note">
      <summary>
        {told ?? entry.title}
        <small>
          {[musingActLabels[act], share && '꺼내고 싶어 함', shortAgo(at, now)]
            .filter(Boolean)
            .join(' · ')}
        </small>
      </summary>
      <div className="vk-why">
        {told === null && <p>{text}</p>}
        {path && <small>{path}</small>}
        {url && (
          <a href={url} target="_blank" rel="noreferrer">
            {url}
          </a>
        )}
        {want && <small>바람: {want}</small>}
        {share && <small>꺼내고 싶은 마음: {share}</small>}
      </div>
    </details>
  );
}

/** What was read, with what the servant made of it; null for what it wrote itself. */
function storyOf({ act, title, text, query }: NotebookEntry): string | null {
  if (act === 'read') return `「${title}」 읽음 — ${text}`;
  if (act === 'news') return `${query ?? '뉴스'}에서 「${title}」 — ${text}`;
  if (act !== 'browse') return null;
  return `${query === undefined ? '' : `"${query}" 검색 → `}「${title}」 구경 — ${text}`;
}
