import { useState } from 'react';

import { notebookFile, searchLogs, type SearchLog } from '~/guild/musings/notebook';
import { liveSearch } from '~/guild/musings/own-browsing';
import { senseSwitchStore } from '~/guild/senses/sense-switches';
import { shortAgo } from '~/servants/sheet/short-ago';
import { useNow } from '~/ui/relative-time';
import { pageHost } from '~/workspace/seen-page';
import { goToPage, searchWeb, webErrorText } from '~/workspace/web-tab';

import './own-searches.css';

const mostShown = 30;

/** What servants looked up on the web by themselves. */
export function ServantSearchLog() {
  const now = useNow();
  const live = liveSearch.use();
  const logs = searchLogs(notebookFile.store.use());
  const mayBrowse = senseSwitchStore.use(({ browse }) => browse);
  const [error, setError] = useState('');
  const run = (action: Promise<void>) => {
    setError('');
    action.catch((failure: unknown) => setError(webErrorText(failure)));
  };
  return (
    <section className="vk-web-searches" aria-label="서번트가 혼자 찾은 것">
      <h3>서번트가 혼자 찾은 것</h3>
      {live && (
        <div className="vk-web-live">
          <p>
            {live.name} 가 지금 「{live.query}」 를 찾는 중
          </p>
          {live.steps.slice(-2).map((step, index) => (
            <small key={index}>{step}</small>
          ))}
        </div>
      )}
      {!live && logs.length === 0 && (
        <p className="vk-empty">
          {mayBrowse
            ? '알고 싶은 게 생기면 서번트가 혼자 웹을 찾아봐요. 찾은 검색어가 여기 쌓여요.'
            : '혼자 웹 구경이 꺼져 있어요(서번트 설정 › 시각).'}
        </p>
      )}
      {logs.slice(0, mostShown).map((log) => (
        <SearchRow key={log.id} log={log} now={now} run={run} />
      ))}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
    </section>
  );
}

interface SearchRowProps {
  readonly log: SearchLog;
  readonly now: number;
  /** Shows why a page couldn't be opened. */
  readonly run: (action: Promise<void>) => void;
}

function SearchRow({ log, now, run }: SearchRowProps) {
  const { name, at, query, steps, url, title, entry, why } = log;
  return (
    <details>
      <summary>
        {query}
        <small>
          {name || '서번트'} · {shortAgo(at, now)}
          {entry === undefined && ' · 글 못 남김'}
        </small>
      </summary>
      <button type="button" className="vk-button" onClick={() => run(searchWeb(query))}>
        이 검색어로 찾아보기
      </button>
      <ol>
        {steps.map((step, index) => (
          <li key={index}>{step}</li>
        ))}
      </ol>
      {url && (
        <button type="button" className="vk-button" onClick={() => run(goToPage(url))}>
          닿은 곳: {title ?? pageHost(url)}
        </button>
      )}
      <p>{entry === undefined ? why : '읽고 수첩에 남겼어요(서번트 설정 › 생각 › 수첩).'}</p>
    </details>
  );
}
