import { newsStore } from '../market-stores';
import { formatStamp } from '../market-text';

import './news-list.css';

/** What was written about the shown symbol. */
export function NewsList() {
  const { items } = newsStore.use();
  if (items.length === 0) return <p className="vk-empty">이 종목의 새 소식이 없어요.</p>;
  return (
    <ul className="vk-news">
      {items.map(({ id, time, headline, url, summary }) => (
        <li key={id}>
          <time>{formatStamp(time)}</time>
          {/^https?:\/\//i.test(url) ? (
            <a href={url} target="_blank" rel="noreferrer" title={summary || undefined}>
              {headline}
            </a>
          ) : (
            <span title={summary || undefined}>{headline}</span>
          )}
        </li>
      ))}
    </ul>
  );
}
