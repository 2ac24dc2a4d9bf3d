import { memo, type ReactNode } from 'react';

import { engineHost } from '~/base/servant-door';
import { reactionFor, useFeedback } from '~/guild/memory/feedback';
import { recalledWords } from '~/guild/memory/memory-line';
import { musingActLabels } from '~/guild/musings/notebook';
import { again } from '~/guild/talk/answer';
import { react } from '~/guild/talk/reactions';
import { readLine } from '~/guild/talk/delivery';
import type { ServantRecord } from '~/guild/people/servant-record';
import type { TalkLine } from '~/guild/talk/talk-lines';
import { voicePlayback } from '~/guild/voice/reading';
import { stopSpeech } from '~/guild/voice/voice-queue';
import { voiceSetting } from '~/guild/voice/voice-settings';
import { useKeptFocus } from '~/ui/kept-focus';
import { useIsPhone } from '~/ui/phone-width';
import { openModule } from '~/workspace/stage-switch';

import { ServantAvatar } from '../face/avatar';
import { lineFullTime, lineTimeLabel } from '../line-times';
import { LineText } from './line-text';
import { originText, workStateSuffix } from './line-words';
import { RoomButton } from './room-buttons';

import './chat-line.css';

interface ChatLineProps {
  readonly line: TalkLine;
  readonly servant: ServantRecord;
  readonly showTime: boolean;
  /** Another answer may be asked for. */
  readonly canRetry: boolean;
}

/** One line of a talk. While an answer comes in, only its own line is drawn anew. */
export const ChatLine = memo(function ChatLine(props: ChatLineProps) {
  const { line, showTime } = props;
  // The button for another answer goes as long as the servant answers. The focus stays at the line.
  const place = useKeptFocus<HTMLElement>();
  const time = showTime && line.status !== 'running' && <LineTime at={line.at} />;
  if (line.role === 'user') return <OwnLine text={line.text} time={time} />;
  return (
    // Fingers can't hover: a tap shows the buttons of its line.
    <article ref={place} className={line.aside ? 'vk-said is-murmur' : 'vk-said'} tabIndex={-1}>
      <LineHead {...props} />
      {(line.text !== '' || line.status === 'running') && <LineText line={line} />}
      <Deeds line={line} />
      {line.status === 'failed' && (
        <p className="vk-error">{line.error ?? '답을 받지 못했어요.'}</p>
      )}
      <VoiceError lineId={line.id} />
      {time}
    </article>
  );
});

/** What the user said. */
export const OwnLine = ({ text, time }: { readonly text: string; readonly time: ReactNode }) => (
  <article className="vk-said is-me">
    <p>{text}</p>
    {time}
  </article>
);

/** Why the line could not be read aloud. */
export function VoiceError({ lineId }: { readonly lineId: string }) {
  const error = voicePlayback.use(({ errorLine, error: text }) =>
    errorLine === lineId ? text : '',
  );
  return error !== '' && <p className="vk-error">{error}</p>;
}

export const LineTime = ({ at }: { readonly at: number }) => (
  <footer>
    <time dateTime={new Date(at).toISOString()} title={lineFullTime(at)}>
      {lineTimeLabel(at)}
    </time>
  </footer>
);

/** Who speaks, where the line comes from, and what the user can do with it. */
function LineHead({ line, servant, canRetry }: ChatLineProps) {
  const pressed = reactionFor(useFeedback(), line.id, line.text);
  // Browsers on computers ask the desktop by the same road.
  const namesPhone = useIsPhone() || engineHost() !== undefined;
  const { aside, reach, place, via, from } = line;
  const origin = from ? `\n${originText(from)}` : '';
  const isDone = line.status === 'done' && line.text !== '';
  // What fails here changes nothing, and shows it by that.
  const press = (reaction: 'like' | 'dislike') =>
    void react(servant, line, reaction).catch(() => undefined);
  return (
    <header>
      <ServantAvatar servant={servant} size="tiny" lit={line.status === 'running'} />
      <b>{servant.name}</b>
      {aside && (
        <small title={`바탕화면 캐릭터가 옆에서 한 혼잣말 — 여기에 답해도 이어져요${origin}`}>
          혼잣말
        </small>
      )}
      {reach && <small title={`서번트가 먼저 건넨 말${origin}`}>먼저</small>}
      {place && <small title="게임 속에서 나눈 말">{place}에서</small>}
      {via === 'phone' && namesPhone && <small title="폰에서 건 말에 PC 가 한 답">폰에서</small>}
      {isDone && (
        <span className="vk-said-tools">
          <RoomButton
            icon="thumbUp"
            label="좋아요"
            title={
              pressed === 'like'
                ? '좋아요 취소'
                : '좋아요 — 비슷한 말이 오면 이 답의 센스를 참고해요'
            }
            pressed={pressed === 'like'}
            onClick={() => press('like')}
          />
          <RoomButton
            icon="thumbDown"
            label="별로"
            title={pressed === 'dislike' ? '별로 취소' : '별로 — 이런 답을 덜 하게 기록해 둬요'}
            pressed={pressed === 'dislike'}
            onClick={() => press('dislike')}
          />
          {voiceSetting(servant).voice !== 'off' && <ReadButton line={line} servant={servant} />}
          {canRetry && (
            <RoomButton
              icon="refresh"
              label="다시 받기"
              title="다시 받기 — 같은 말에 다른 답을 받아요"
              onClick={() => void again(servant, line.id)}
            />
          )}
        </span>
      )}
    </header>
  );
}

/** Has the line read aloud, or ends that. */
function ReadButton({ line, servant }: Pick<ChatLineProps, 'line' | 'servant'>) {
  const isRead = voicePlayback.use(({ lineId }) => lineId === line.id);
  return (
    <RoomButton
      icon={isRead ? 'stop' : 'speaker'}
      label={isRead ? '그만 읽기' : '읽기'}
      title={isRead ? '그만 읽기' : '소리 내어 읽기'}
      onClick={() => (isRead ? stopSpeech() : void readLine(servant, line))}
    />
  );
}

/** What the servant did beside speaking. */
function Deeds({ line }: { readonly line: TalkLine }) {
  const { text, status, recall, act, work, remembered = [] } = line;
  const recalled = (line.recalled ?? []).map(recalledWords).filter((words) => words !== '');
  return (
    <>
      {status === 'running' && recall && text === '' && (
        <Deed kind="recalled">‘{recall}’ 떠올리는 중…</Deed>
      )}
      {recalled.length > 0 && (
        <Deed kind="recalled" title={['이 답을 지을 때 떠올린 기억', ...recalled].join('\n')}>
          떠올림 · {recalled.join(' · ')}
        </Deed>
      )}
      {act && (
        <Deed kind="act" title="서번트가 혼자 한 일 — 수첩(생각 탭)에도 남아 있어요">
          {act.kind} · 「<ActTitle {...act} />」
        </Deed>
      )}
      {work && (
        <Deed kind={work.state} title="대화에서 시킨 일">
          시킨 일 · {work.task}
          {workStateSuffix[work.state]}
        </Deed>
      )}
      {remembered.map((memory) => (
        <Deed
          key={memory}
          kind="remembered"
          title="서번트 설정의 ‘기억’ 에서 고치거나 지울 수 있어요"
        >
          기억했어요 · {memory}
        </Deed>
      ))}
    </>
  );
}

interface DeedProps {
  readonly kind: string;
  readonly title?: string;
  readonly children: ReactNode;
}

const Deed = ({ kind, title, children }: DeedProps) => (
  <p className="vk-deed" data-deed={kind} title={title}>
    {children}
  </p>
);

function ActTitle({ kind, title, url = '' }: NonNullable<TalkLine['act']>) {
  if (/^https?:/i.test(url)) {
    return (
      <a href={url} target="_blank" rel="noreferrer">
        {title}
      </a>
    );
  }
  if (kind !== musingActLabels.poem) return title;
  return (
    <button type="button" onClick={() => openModule('poems', 'main')}>
      {title}
    </button>
  );
}
