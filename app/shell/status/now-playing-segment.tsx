import {
  flowNowPlayingStore,
  nowPlayingStore,
  openFlow,
  pauseFlow,
  resumeFlow,
} from '~/workspace/now-playing';

import './now-playing-segment.css';

/** The piece that Flow plays, or played last. */
export function NowPlayingSegment() {
  const piece = flowNowPlayingStore.use();
  const playing = nowPlayingStore.use((music) => music?.source === 'Flow');
  if (!piece) return null;
  const label = playing ? '멈춤' : '다시 켜기';
  return (
    <span className={playing ? 'vk-playing' : 'vk-playing is-paused'}>
      <button
        type="button"
        aria-label={label}
        title={label}
        onClick={() => (playing ? pauseFlow() : resumeFlow())}
      >
        <svg width={14} height={14} viewBox="0 0 16 16" aria-hidden>
          <circle cx="7.25" cy="8.75" r="5.75" />
          {playing ? (
            <path d="M5.75 7.25h3v3h-3zM14.25 1.5v4.25l-3 2.5" />
          ) : (
            <path d="M6 6.5v4.5l3.75-2.25z" />
          )}
        </svg>
      </button>
      <button type="button" title={`Flow 로 가기 — ${piece.about}`} onClick={openFlow}>
        {piece.title}
      </button>
    </span>
  );
}
