import { desktopShell } from '~/base/desktop-door';
import { relativeTime, useNow } from '~/ui/relative-time';

import { SignInForm } from '../account/sign-in-form';
import type { SyncStatus } from '../engine/sync-types';
import { requestSyncNow, retrySync } from '../wiring/connect-sync';
import { syncStateStore } from '../wiring/sync-state';
import { AccountVaults } from './account-vaults';
import { SyncPlanView } from './plan-view';
import { problemText } from './problem-text';

import './sync-panel.css';

/** How the open vault and its copy at the account are getting on, and what can be done about it. */
export function SyncPanel() {
  const state = syncStateStore.use();
  switch (state.phase) {
    case 'off':
      if (state.reason === 'signed-out') return <SignInForm />;
      if (state.reason === 'own-folder') {
        return (
          <>
            <p className="vk-account-line">지금 연 폴더는 이 기기에만 남아요.</p>
            {/* These are what can be in step. */}
            <AccountVaults />
          </>
        );
      }
      return (
        <>
          <p className="vk-empty">볼트를 열면 동기화할 수 있어요.</p>
          {/* In a browser they stand on the screen behind. */}
          {desktopShell() && <AccountVaults />}
        </>
      );
    case 'connecting':
      return (
        <p className="vk-account-line">
          <span className="vk-sync-says is-busy" role="status">
            계정 볼트에 잇는 중…
          </span>
        </p>
      );
    case 'preview':
      return <SyncPlanView plan={state.plan} />;
    case 'failed':
      return (
        <>
          <p className="vk-error" role="alert">
            {state.error}
            {state.isPassing && ' 연결되면 이어서 맞춥니다.'}
          </p>
          <button type="button" className="vk-button" onClick={() => void retrySync()}>
            다시 시도
          </button>
        </>
      );
    case 'on':
      return <RunningSync status={state.status} isOffline={state.offline} />;
  }
}

interface RunningSyncProps {
  readonly status: SyncStatus;
  readonly isOffline: boolean;
}

function RunningSync({ status, isOffline }: RunningSyncProps) {
  const now = useNow();
  const { phase, waiting = [], problems, pushed, pulled } = status;
  const isMoving = phase === 'syncing';
  const look = phase === 'error' ? ' is-bad' : isMoving && !isOffline ? ' is-busy' : '';
  return (
    <>
      <p className="vk-account-line">
        <span className={`vk-sync-says${look}`} role="status">
          {isOffline ? '오프라인 — 연결되면 이어서 맞춥니다.' : statusText(status, now)}
        </span>
        <button type="button" className="vk-button" onClick={() => void requestSyncNow()}>
          지금 동기화
        </button>
      </p>
      {problems.length > 0 && (
        <ul className="vk-sync-problems" aria-label="맞추지 못한 파일">
          {problems.map((problem) => (
            <li key={problem.path}>{problemText(problem)}</li>
          ))}
        </ul>
      )}
      {isMoving && waiting.length > 0 && (
        <small className="vk-sync-moving">지금 옮기는 것 — {waiting.join(' · ')}</small>
      )}
      <small>
        이번에 켠 뒤로 올림 {pushed.toLocaleString()} · 받음 {pulled.toLocaleString()}
      </small>
    </>
  );
}

function statusText({ phase, pending, error, lastSync }: SyncStatus, now: number): string {
  if (phase === 'syncing') {
    return `맞추는 중${pending > 0 ? ` · ${pending.toLocaleString()}개 확인` : ''}…`;
  }
  if (phase === 'checking') return '바뀐 것이 있는지 확인하는 중…';
  if (phase === 'error') return `맞추지 못했다 — ${error}`;
  return lastSync === null ? '대기 중' : `맞춤 · ${relativeTime(lastSync, now)}`;
}
