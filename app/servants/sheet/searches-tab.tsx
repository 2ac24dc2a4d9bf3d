import { toDayKey } from '~/grammar/days';
import {
  notebookEntries,
  notebookFile,
  searchLogs,
  type SearchLog,
} from '~/guild/musings/notebook';
import { liveSearch } from '~/guild/musings/own-browsing';
import type { ServantRecord } from '~/guild/people/servant-record';
import { senseSwitchStore } from '~/guild/senses/sense-switches';
import { useNow } from '~/ui/relative-time';
import { pageHost } from '~/workspace/seen-page';

import { daySeparatorLabel, lineTimeLabel } from '../line-times';
import { SheetGroup } from './sheet-group';

import './searches-tab.css';

/** What the servant looked up on the web by itself. */
export const SearchesTab = ({ servant }: { readonly servant: ServantRecord }) => (
  <SheetGroup title="찾아본 것" note="혼자 웹 구경하며 검색한 것 — 읽고 든 생각까지">
    <Searches servant={servant} />
  </SheetGroup>
);

function Searches({ servant: { id, name } }: { readonly servant: ServantRecord }) {
  const now = useNow();
  const notebook = notebookFile.store.use();
  const mayBrowse = senseSwitchStore.use(({ browse }) => browse);
  // The search doesn't tell whose it is, but by the name.
  const live = liveSearch.use((search) => (search?.name === name ? search : null));
  const logs = searchLogs(notebook, id);
  const days = [...new Set(logs.map(dayOf))];
  const notes = new Map(notebookEntries(notebook, id).map((entry) => [entry.id, entry.text]));
  return (
    <>
      {live && (
        <p className="vk-searching">
          <b>지금 찾는 중</b> 「{live.query}」{live.steps.length > 0 && ` — ${live.steps.at(-1)}`}
        </p>
      )}
      {!live && logs.length === 0 && (
        <p className="vk-empty">
          {mayBrowse
            ? '아직 찾아본 게 없어요. 알고 싶은 마음이 마르면 혼자 웹을 찾아보고, 그 검색어가 여기 쌓여요.'
            : '혼자 웹 구경이 꺼져 있어요 — 시각 탭에서 켜면 서번트가 궁금한 것을 혼자 찾아봐요(데스크톱).'}
        </p>
      )}
      {days.map((day) => {
        const made = logs.filter((log) => dayOf(log) === day);
        return (
          <section key={day}>
            <h4>
              {daySeparatorLabel(made[0]?.at ?? now, now)} <small>{made.length}번</small>
            </h4>
            <ol>
              {made.map((log) => (
                <Search key={log.id} log={log} note={notes.get(log.entry ?? '')} />
              ))}
            </ol>
          </section>
        );
      })}
    </>
  );
}

const dayOf = ({ at }: SearchLog): string => toDayKey(at);

interface SearchProps {
  readonly log: SearchLog;
  /** What the servant noted of what it read. */
  readonly note: string | undefined;
}

function Search({ log: { at, query, url, title, steps, entry, why }, note }: SearchProps) {
  const host = url && (pageHost(url) || url);
  // The notebook forgets sooner than this list: then only the page is left of what was read.
  const failure = why ?? (entry === undefined && '읽을 데를 못 찾았어요');
  return (
    <li className="vk-lookup">
      <time>{lineTimeLabel(at)}</time>
      <div>
        <b>{query}</b>
        {url && (
          <p>
            <a href={url} target="_blank" rel="noreferrer">
              {title ?? host}
            </a>{' '}
            <small>{host}</small>
          </p>
        )}
        {note !== undefined ? <q>{note}</q> : failure && <small>{failure}</small>}
        {steps.length > 0 && (
          <details className="vk-rest">
            <summary>간 길 {steps.length}걸음</summary>
            <ol>
              {steps.map((step, index) => (
                <li key={index}>{step}</li>
              ))}
            </ol>
          </details>
        )}
      </div>
    </li>
  );
}
