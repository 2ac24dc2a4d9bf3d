import type { ReactNode } from 'react';

import { clamp } from '~/base/numbers';
import { brainTraits } from '~/guild/brains/brains';
import { lastDecision, usePool, type ThinkDecision, type Thought } from '~/guild/mind/thoughts';
import type { ServantRecord } from '~/guild/people/servant-record';
import { useNow } from '~/ui/relative-time';

import { useBrains } from '../use-brains';
import { DrivesPanel } from './drives-panel';
import { NotebookPanel } from './notebook-panel';
import { SheetGroup } from './sheet-group';
import { shortAgo } from './short-ago';

import './thoughts-tab.css';

/** What goes on in the servant. Nothing here can be set. */
export function ThoughtsTab({ servant }: { readonly servant: ServantRecord }) {
  const isMetered = useBrains(() => brainTraits(servant).metered);
  return (
    <SheetGroup title="생각" note="지금 품고 있는 생각과 점수 — 문턱을 넘으면 말해요">
      {isMetered ? (
        <p className="vk-empty">
          로컬 모델 두뇌일 때만 생각을 해요 — 이 두뇌는 예전 방식으로 가끔 말해요.
        </p>
      ) : (
        <InnerLife servantId={servant.id} />
      )}
    </SheetGroup>
  );
}

function InnerLife({ servantId }: { readonly servantId: string }) {
  const now = useNow(15_000);
  const decision = lastDecision.use((decisions) => decisions.get(servantId));
  const thoughts = usePool(servantId)
    .filter(({ text }) => text.trim() !== '')
    .toSorted((a, b) => (b.score ?? unscored) - (a.score ?? unscored));
  return (
    <>
      {decision && <Verdict {...decision} now={now} />}
      {!decision && thoughts.length === 0 && (
        <p className="vk-empty">
          아직 생각을 안 했어요. 바탕화면 캐릭터를 띄우고 수다를 켜 두면 30초쯤마다 생각해요.
        </p>
      )}
      <DrivesPanel servantId={servantId} now={now} />
      <NotebookPanel servantId={servantId} now={now} />
      <h4>
        속생각{' '}
        <small>
          {decision
            ? `${oneDecimal(decision.threshold)}점을 넘으면 말해요 · 눌러서 까닭 보기`
            : '점수가 높은 순'}
        </small>
      </h4>
      {thoughts.map((thought) => (
        <ThoughtRow
          key={thought.id}
          thought={thought}
          over={decision !== undefined && (thought.score ?? unscored) >= decision.threshold}
          now={now}
        />
      ))}
      {thoughts.length === 0 && (
        <p className="vk-empty">품고 있는 생각이 없어요 — 20분 지난 생각은 바래서 사라져요.</p>
      )}
    </>
  );
}

/** Below every score. */
const unscored = -9;

const oneDecimal = (value: number): string => value.toFixed(1).replace('-', '−');

interface VerdictProps extends ThinkDecision {
  readonly at: number;
  readonly now: number;
}

/** Whether the servant said something when it last thought. */
function Verdict({ thought, reason, score, threshold, at, now }: VerdictProps) {
  const isQuick = reason === 'quick';
  const said = isQuick ? '문득 꺼냈어요' : '이 생각을 꺼냈어요';
  return (
    <div className={thought ? 'vk-verdict is-said' : 'vk-verdict'}>
      <b>{thought ? said : '속으로만 뒀어요'}</b>
      {thought && <q>{thought.text}</q>}
      <small>
        {shortAgo(at, now)} · 가장 높은 생각 {oneDecimal(score)}점 {score >= threshold ? '≥' : '<'}{' '}
        말할 문턱 {oneDecimal(threshold)}점
        {isQuick && ' — 문턱엔 못 미쳤지만 즉흥 생각은 가끔 그냥 나와요'}
      </small>
    </div>
  );
}

const sourceLabels: Readonly<Record<Thought['source'], string>> = {
  conversation: '대화에서',
  doing: '할 일에서',
  memory: '기억에서',
  musing: '문득',
  time: '시간',
  event: '일어난 일',
  want: '바람에서',
  sense: '느낌에서',
  world: '바깥 소식',
  later: '미뤄 둔 말',
};

interface ThoughtRowProps {
  readonly thought: Thought;
  /** It presses enough to be said. */
  readonly over: boolean;
  readonly now: number;
}

function ThoughtRow({ thought, over, now }: ThoughtRowProps) {
  const { text, source, origin, quick, at, score } = thought;
  const marks = [
    origin === 'reply' ? '대답 뒤 남은 생각' : sourceLabels[source],
    quick && '즉흥',
    shortAgo(at, now),
  ];
  return (
    <details className={over ? 'vk-thought is-over' : 'vk-thought'}>
      <summary>
        <span className="vk-score" title="보정 점수 — 문턱을 넘으면 말해요">
          <b>{score === undefined ? '–' : oneDecimal(score)}</b>
          <i style={{ '--at': `${100 * clamp((score ?? 0) / 5, 0, 1)}%` }} />
        </span>
        <span>
          <q>{text}</q>
          <small>{marks.filter(Boolean).join(' · ')}</small>
        </span>
      </summary>
      <div className="vk-why">{reasonsOf(thought)}</div>
    </details>
  );
}

const bases = { reply: '대화가 쌓은 무게', later: '기다린 무게 × 창' } as const;

/** How a thought came to its score. */
function reasonsOf({ origin, rating, score, why = '' }: Thought): ReactNode {
  if (rating === undefined) return <small>아직 점수를 안 매겼어요.</small>;
  const reasons = why.split(' / ').filter((reason) => reason.trim() !== '');
  return (
    <>
      <small>
        {origin ? bases[origin] : '모델이 매긴 점수'} {oneDecimal(rating)} → 지금 형편으로 보정{' '}
        {score === undefined ? '–' : oneDecimal(score)}
      </small>
      <ul>
        {reasons.map((reason, index) => (
          <li key={index} className={reason.startsWith('+') ? 'is-for' : 'is-against'}>
            {reason.replace(/^[+−]\s*/, '')}
          </li>
        ))}
      </ul>
    </>
  );
}
