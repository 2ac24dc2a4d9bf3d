import { useState } from 'react';

import { errorText } from '~/base/error-text';
import { removeFeedback, useFeedback, type Feedback, type Reaction } from '~/guild/memory/feedback';
import { fixLessons, likedExamples } from '~/guild/memory/liked-examples';
import { ArmedButton } from '~/ui/armed-button';

import { shortTimeLabel } from '../line-times';
import { useSheetFailure } from './sheet-failure';
import { SheetError } from './sheet-group';

const reactionNames: Readonly<Record<Reaction, string>> = {
  like: '좋아요',
  dislike: '별로',
  laugh: '웃음',
  fix: '바로잡기',
  retry: '다시 받기',
};
const kinds = [
  { kind: null, name: '전체' },
  { kind: 'like', name: reactionNames.like },
  { kind: 'dislike', name: reactionNames.dislike },
  { kind: 'laugh', name: reactionNames.laugh },
  { kind: 'fix', name: reactionNames.fix },
  { kind: 'retry', name: reactionNames.retry },
] as const;

const mostShown = 200;

/** What the user thought of the servant's answers, with what it makes of that. */
export function ReactionsList({ servantId }: { readonly servantId: string }) {
  const feedback = useFeedback();
  const [chosen, setChosen] = useState<Reaction | null>(null);
  const [error, setError] = useSheetFailure();
  const own = feedback.filter(({ servant }) => servant === servantId);
  const ofKind = (kind: Reaction | null) =>
    kind === null ? own : own.filter(({ reaction }) => reaction === kind);
  const shown = ofKind(chosen).toReversed();
  const inUse = new Set([...likedExamples(feedback, servantId), ...fixLessons(feedback)]);
  const remove = async (id: string) => {
    setError('');
    try {
      await removeFeedback(id);
    } catch (failure) {
      setError(errorText(failure));
    }
  };
  return (
    <>
      <div className="vk-words vk-reaction-kinds" role="tablist" aria-label="반응 종류">
        {kinds.map(({ kind, name }) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={kind === chosen}
            onClick={() => setChosen(kind)}
          >
            {name} {ofKind(kind).length}
          </button>
        ))}
      </div>
      {shown.slice(0, mostShown).map((item) => (
        <ReactionItem
          key={item.id}
          item={item}
          inUse={inUse.has(item)}
          onRemove={() => void remove(item.id)}
        />
      ))}
      {shown.length === 0 && (
        <p className="vk-empty">
          {own.length > 0
            ? '이 종류는 아직 없어요.'
            : '아직 없어요. 대화에서 답에 마우스를 올리면 좋아요 · 별로 · 다시 받기가 보여요. "ㅋㅋ" 로 받거나 "그게 아니라" 하고 바로잡아도 저절로 모여요.'}
        </p>
      )}
      {shown.length > mostShown && <p className="vk-hint">최근 {mostShown}개만 보여요.</p>}
      <SheetError text={error} />
    </>
  );
}

interface ReactionItemProps {
  readonly item: Feedback;
  /** The servant goes by it. */
  readonly inUse: boolean;
  readonly onRemove: () => void;
}

function ReactionItem({ item, inUse, onRemove }: ReactionItemProps) {
  const { reaction, at, by, aside, said, reply, note } = item;
  const isFix = reaction === 'fix';
  const marks = [
    reactionNames[reaction],
    shortTimeLabel(at),
    by === 'auto' && '다음 말에서 읽음',
    aside && '혼잣말',
    inUse && (isFix ? '메모로 쓰는 중' : '견본으로 쓰는 중'),
  ];
  return (
    <article className="vk-reaction">
      <small>{marks.filter(Boolean).join(' · ')}</small>
      {said && <small>사용자: {said}</small>}
      <p>{reply}</p>
      {note && (
        <small>
          {isFix ? '바로잡은 말: ' : '다시 받은 답: '}
          {note}
        </small>
      )}
      <ArmedButton
        icon="trash"
        label="지우기"
        title="이 기록 지우기"
        question="지우기?"
        onConfirm={onRemove}
      />
    </article>
  );
}
