import { relativeTime, useNow } from '~/ui/relative-time';

import { syncStateStore, syncTone, type SyncState } from '../wiring/sync-state';

import './sync-facts.css';

/** The lines on sync among the facts of the system. */
export function SyncFacts() {
  const state = syncStateStore.use();
  const now = useNow();
  const moving = state.phase === 'on' && state.status.phase === 'syncing' && state.status.waiting;
  return (
    <>
      <div>
        <dt>동기화</dt>
        <dd className={syncTone(state) === 'bad' ? 'is-bad' : undefined}>{syncText(state, now)}</dd>
      </div>
      {moving && moving.length > 0 && (
        <div>
          <dt>옮기는 중</dt>
          <dd className="vk-facts-moving">{moving.join(' · ')}</dd>
        </div>
      )}
    </>
  );
}

const offReasons = {
  'no-vault': '볼트 없음',
  'signed-out': '로그인 안 함',
  'own-folder': '이 기기에만 있는 폴더',
};

function syncText(state: SyncState, now: number): string {
  switch (state.phase) {
    case 'off':
      return `꺼짐 — ${offReasons[state.reason]}`;
    case 'connecting':
      return '잇는 중…';
    case 'preview':
      return '처음 동기화 확인 기다림';
    case 'failed':
      return `실패 — ${state.error}`;
    case 'on': {
      const { phase, error, pending, lastSync } = state.status;
      if (phase === 'error') return `오류 — ${error}`;
      if (phase === 'syncing') {
        return `맞추는 중${pending > 0 ? ` · 남은 ${pending.toLocaleString()}개` : ''}…`;
      }
      return lastSync === null ? '대기 중' : `맞춤 · ${relativeTime(lastSync, now)}`;
    }
  }
}
