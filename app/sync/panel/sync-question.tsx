import { useState } from 'react';

import { syncStateStore } from '../wiring/sync-state';
import { AccountDialog } from './account-button';

import './sync-question.css';

/** Below what the user writes: a first sync waits for their word, which the rail tells only where it is seen. */
export function SyncQuestion() {
  const isAsked = syncStateStore.use((state) => state.phase === 'preview');
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      {isAsked && (
        <p className="vk-sync-question" role="status">
          <span>계정과 아직 맞추지 않았어요. 어떻게 맞출지 보고 시작해 주세요.</span>
          <button type="button" className="vk-button" onClick={() => setIsOpen(true)}>
            보기
          </button>
        </p>
      )}
      {isOpen && <AccountDialog onClose={() => setIsOpen(false)} />}
    </>
  );
}
