import { useState } from 'react';

import { fileNameOf, folderOf } from '~/grammar/vault-paths';
import { Icon } from '~/ui/icon';

import type { SyncPlan, SyncProblem } from '../engine/sync-types';
import { approveSyncPlan } from '../wiring/connect-sync';
import { problemText } from './problem-text';

import './plan-view.css';

interface PlanRow {
  readonly key: keyof SyncPlan;
  readonly label: string;
  readonly hint: string;
}

const planRows: readonly PlanRow[] = [
  { key: 'push', label: '올림', hint: '이 기기에만 있거나 이 기기에서 고친 것' },
  { key: 'pull', label: '받음', hint: '서버에서 고쳐진 것' },
  { key: 'remove', label: '지움', hint: '한쪽에서 지운 것을 다른 쪽에서도' },
  {
    key: 'conflict',
    label: '충돌',
    hint: '양쪽이 다르고 공통 조상을 모름 — 이 기기 판은 사본으로 남긴다',
  },
  { key: 'problems', label: '문제', hint: '맞출 수 없어 건드리지 않는다' },
];

const mostListed = 300;

/** What the first sync of a folder would do, and the button that lets it begin. */
export function SyncPlanView({ plan }: { readonly plan: SyncPlan }) {
  const isEmpty = planRows.every(({ key }) => plan[key].length === 0);
  return (
    <>
      <p className="vk-plan-says">
        이 폴더는 처음 동기화합니다. 아래대로 옮깁니다 — 확인하고 시작하세요. 시작하기 전에는
        아무것도 옮기지 않았습니다.
      </p>
      <div className="vk-plan">
        {planRows.map((row) => (
          <PlannedFiles key={row.key} row={row} files={plan[row.key]} />
        ))}
      </div>
      <button type="button" className="vk-button is-primary" onClick={() => void approveSyncPlan()}>
        {isEmpty ? '시작(옮길 것 없음)' : '동기화 시작'}
      </button>
    </>
  );
}

interface PlannedFilesProps {
  readonly row: PlanRow;
  readonly files: readonly (string | SyncProblem)[];
}

function PlannedFiles({ row: { key, label, hint }, files }: PlannedFilesProps) {
  const [isOpen, setIsOpen] = useState(key === 'conflict' && files.length > 0);
  const unlisted = files.length - mostListed;
  return (
    <details
      className={files.length === 0 ? 'is-none' : undefined}
      open={isOpen}
      onToggle={({ currentTarget }) => setIsOpen(currentTarget.open)}
    >
      <summary title={hint}>
        <Icon id="chevronRight" size={13} />
        {label}
        <span className="vk-n">{files.length.toLocaleString()}</span>
      </summary>
      <p>{hint}</p>
      {isOpen && files.length > 0 && (
        <ul>
          {files.slice(0, mostListed).map((file) =>
            typeof file === 'string' ? (
              <li key={file} title={file}>
                <span>{fileNameOf(file)}</span>
                <small>{folderOf(file)}</small>
              </li>
            ) : (
              <li key={file.path} className="is-told">
                {problemText(file)}
              </li>
            ),
          )}
          {unlisted > 0 && <li>… 외 {unlisted}개</li>}
        </ul>
      )}
    </details>
  );
}
