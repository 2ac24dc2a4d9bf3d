import { useEffect, useState } from 'react';

import { isComposing } from '~/ui/composition';
import { notice } from '~/ui/notices';
import { useLeftDraft } from '~/workspace/left-draft';

import { sendToWork, workList, workName, workNote } from './work-link';
import { brief, cwdFolder, sourceLabel, whereLine } from './work-places';

interface SessionCardProps {
  readonly id: string;
  readonly close: () => void;
}

/** What a session was told and has answered, and what it is to do next. */
export function SessionCard({ id, close }: SessionCardProps) {
  const session = workList.use((list) => list.find((each) => each.session === id));
  const [draft, setDraft] = useLeftDraft(`work ${id}`);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState('');
  const isGone = session === undefined;
  useEffect(() => {
    if (isGone) close();
  }, [isGone, close]);
  if (!session) return null;

  const { cwd, from, prompt, last, state, listening, queued, unheard = '' } = session;
  const takesText = listening && state !== 'ended';
  const isEmpty = draft.trim() === '';
  // What the user was writing when the session ended was never sent, either.
  const isLeftOver = !takesText && !isEmpty;
  const send = async () => {
    if (isEmpty || isSending) return;
    setSending(true);
    setError('');
    const answer = await sendToWork(id, draft);
    setSending(false);
    if (!answer.ok) {
      setError(answer.error || '보내지 못했어요.');
      return;
    }
    setDraft('');
    notice(state === 'running' ? '보냈어요 — 지금 턴이 끝나면 시작해요.' : '보냈어요.');
    close();
  };
  return (
    <>
      <p className="vk-work-where">
        {whereLine(cwdFolder(cwd), sourceLabel(from), workNote(session))}
      </p>
      {prompt && <Words label="마지막으로 시킨 말" text={prompt} />}
      {last?.text && <Words label="마지막 답" text={last.text} />}
      {unheard && <Words label="건네지 못한 말 — 세션이 먼저 끝났어요" text={unheard} />}
      {isLeftOver && <Words label="보내지 못한 말" text={draft} />}
      {takesText ? (
        <textarea
          className="vk-input"
          rows={3}
          data-first-focus
          aria-label={`${brief(workName(session))}에 이어서 시킬 말`}
          placeholder="이어서 시킬 말"
          disabled={isSending}
          value={draft}
          onChange={({ currentTarget }) => setDraft(currentTarget.value)}
          onKeyDown={(event) => {
            const isSend = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
            if (!isSend || isComposing(event.nativeEvent)) return;
            event.preventDefault();
            void send();
          }}
        />
      ) : (
        <p className="vk-work-closed">
          {state === 'ended'
            ? '끝난 세션이에요.'
            : '이 세션은 말을 받지 않아요 — 다리를 켠 뒤 새로 연 대화형 세션만 받아요.'}
        </p>
      )}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
      {takesText && (
        <footer>
          {queued > 0 && <small>건네기 기다림 {queued}</small>}
          <button
            type="button"
            className="vk-button is-primary"
            disabled={isSending || isEmpty}
            onClick={() => void send()}
          >
            보내기
          </button>
        </footer>
      )}
    </>
  );
}

const Words = ({ label, text }: { readonly label: string; readonly text: string }) => (
  <div className="vk-work-block">
    <small>{label}</small>
    <blockquote tabIndex={0} aria-label={label}>
      {text}
    </blockquote>
  </div>
);
