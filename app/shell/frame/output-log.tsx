import { useLayoutEffect, useRef } from 'react';

import { appLogStore } from '~/base/app-log';
import { exactClockOf } from '~/grammar/days';
import { useAnnounced } from '~/ui/announce';

import './output-log.css';

/** Closer to the end than this, the reader wants to see what comes next. */
const followWithin = 40;

/** What the background work of this page reported, oldest first. */
export function OutputLog() {
  const entries = appLogStore.use();
  const last = entries.at(-1);
  useAnnounced(last ? `${last.source}: ${last.text}` : '', `${last?.id}`);
  const list = useRef<HTMLDivElement>(null);
  const follows = useRef(true);

  useLayoutEffect(() => {
    if (entries.length === 0) follows.current = true;
    if (follows.current) list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [entries]);

  if (entries.length === 0) {
    return (
      <p className="vk-empty vk-log-empty">
        아직 남은 기록이 없어요. 볼트 열기 · 저장 실패 · 기록 남김이 여기 한 줄씩 쌓여요.
      </p>
    );
  }
  return (
    <div
      className="vk-log"
      role="log"
      aria-live="off"
      aria-label="출력"
      tabIndex={0}
      ref={list}
      onScroll={({ currentTarget: log }) => {
        follows.current = log.scrollHeight - log.scrollTop - log.clientHeight < followWithin;
      }}
    >
      {entries.map(({ id, at, level, source, text }) => (
        <p key={id} className={`is-${level}`}>
          <time>{exactClockOf(new Date(at))}</time>
          <b>{source}</b>
          <span>{text}</span>
        </p>
      ))}
    </div>
  );
}
