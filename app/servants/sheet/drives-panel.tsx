import { decayDrives, driveNames, driveTable, type Drives } from '~/guild/heart/drives';
import { wantPull, type Want } from '~/guild/heart/want-steps';
import { useWantState } from '~/guild/heart/wants';

import { groupSimilarWants, type WantGroup } from './similar-wants';
import { shortAgo } from './short-ago';

import './character-tab.css'; // the meters

/** A drive at or below it may become a wish. */
const lowDrive = 0.55;

interface DrivesPanelProps {
  readonly servantId: string;
  readonly now: number;
}

/** What the servant is short of, and what it wishes for because of that. */
export function DrivesPanel({ servantId, now }: DrivesPanelProps) {
  const { drives, wants } = useWantState(servantId);
  const { levels } = decayDrives(drives, now);
  const groups = groupSimilarWants(wants);
  const open = groups.filter(({ want }) => want.status === 'open');
  const closed = groups.filter(({ want }) => want.status !== 'open');
  const rowOf = (group: WantGroup) => (
    <WantRow key={group.want.id} {...group} drives={drives} now={now} />
  );
  return (
    <div className="vk-person-pair">
      <section className="vk-drives">
        <h4>
          마음{' '}
          <small>
            시간이 지나면 줄고, {Math.round(100 * lowDrive)}% 아래로 내려가면 바람이 생겨요
          </small>
        </h4>
        {driveNames.map((drive) => {
          const percent = `${Math.round(100 * levels[drive])}%`;
          return (
            <div key={drive} className={levels[drive] <= lowDrive ? 'vk-meter is-low' : 'vk-meter'}>
              <span>{driveTable[drive].label}</span>
              <i style={{ '--at': percent }} />
              <b>{percent}</b>
            </div>
          );
        })}
      </section>
      <section>
        <h4>
          바람{' '}
          <small>{open.length > 0 ? `${open.length}개 품는 중` : '지금 품은 바람이 없어요'}</small>
        </h4>
        {open.map(rowOf)}
        {closed.length > 0 && (
          <details className="vk-rest">
            <summary>지난 바람 {closed.length}개</summary>
            {closed.map(rowOf)}
          </details>
        )}
      </section>
    </div>
  );
}

const closedLabels = { open: '', met: '이뤘어요', gone: '내려놓음' } as const;

interface WantRowProps extends WantGroup {
  readonly drives: Drives;
  readonly now: number;
}

function WantRow({ want, times, drives, now }: WantRowProps) {
  const { text, drive, status, alone, told = [], at, closed = at } = want;
  const isOpen = status === 'open';
  const marks = [
    closedLabels[status],
    driveTable[drive].label,
    alone ? '혼자서도 이룸' : '대화로 이룸',
    told.length > 0 && `${told.length}번 말함`,
    times > 1 && `비슷한 바람 ${times}번`,
    shortAgo(isOpen ? at : closed, now),
  ];
  return (
    <div className={isOpen ? 'vk-want' : 'vk-want is-closed'}>
      <b title="꺼내고 싶은 정도 — 이 바람에서 나온 생각의 점수에 더해져요. 막 말했으면 음수">
        {isOpen ? pullText(want, drives, now) : '–'}
      </b>
      <span>
        {text}
        <small>{marks.filter(Boolean).join(' · ')}</small>
      </span>
    </div>
  );
}

function pullText(want: Want, drives: Drives, now: number): string {
  const pull = wantPull(want, drives, now);
  return `${pull < 0 ? '−' : '+'}${Math.abs(pull).toFixed(1)}`;
}
