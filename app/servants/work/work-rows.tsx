import type { WorkAsk, WorkSession } from '~/base/work-door';
import { useNow } from '~/ui/relative-time';

import { openSessionCard, openWorkCard } from './work-cards';
import {
  canLinkWork,
  inboxOrder,
  workAsks,
  workLinkOn,
  workList,
  workName,
  workNote,
} from './work-link';
import { cwdFolder, sourceLabel, whereLine } from './work-places';

import './work-rows.css';

/** How often the rows tell the time anew, in ms. */
const step = 30_000;

/** The coding agent's sessions, those first that wait for the user. */
export function WorkRows() {
  const isOn = workLinkOn.use();
  const list = workList.use();
  const asks = workAsks.use();
  const now = useNow(list.length > 0 ? step : null);
  if (!canLinkWork() || (!isOn && list.length === 0)) return null;
  return (
    <section className="vk-work" aria-label="작업">
      <h3>작업</h3>
      {asks.map((ask) => (
        <WorkRow
          key={ask.id}
          state="waiting"
          name={nameOf(ask, list)}
          note={ask.kind === 'question' ? '묻는 중' : `허락 기다림 · ${ask.tool}`}
          onOpen={() => openWorkCard(ask.id)}
        />
      ))}
      {inboxOrder(list).map((session) => (
        <WorkRow
          key={session.session}
          state={session.state}
          unseen={session.unseen && session.state !== 'ended'}
          name={workName(session)}
          note={workNote(session, Math.max(now, session.updatedAt))}
          title={sessionTooltip(session)}
          onOpen={() => openSessionCard(session.session)}
        />
      ))}
      {list.length === 0 && <p className="vk-empty">Claude 세션을 새로 열면 여기 떠요.</p>}
    </section>
  );
}

function nameOf({ session: id, tool }: WorkAsk, list: readonly WorkSession[]): string {
  const session = list.find((each) => each.session === id);
  return session ? workName(session) : tool;
}

function sessionTooltip({ cwd, from, title, prompt, last }: WorkSession): string {
  return [
    whereLine(cwdFolder(cwd), sourceLabel(from)),
    prompt && prompt !== title && `마지막으로 시킨 말: ${prompt}`,
    last?.text && `마지막 답: ${last.text}`,
  ]
    .filter(Boolean)
    .join('\n');
}

interface WorkRowProps {
  readonly state: string;
  readonly unseen?: boolean;
  readonly name: string;
  readonly note: string;
  readonly title?: string;
  readonly onOpen: () => void;
}

const WorkRow = ({ state, unseen = false, name, note, title, onOpen }: WorkRowProps) => (
  <button
    type="button"
    className={unseen ? 'vk-who is-work is-unseen' : 'vk-who is-work'}
    data-state={state}
    title={title}
    onClick={onOpen}
  >
    <i className="vk-work-dot" />
    <span>
      <b>{name}</b>
      <small>{note}</small>
    </span>
  </button>
);
