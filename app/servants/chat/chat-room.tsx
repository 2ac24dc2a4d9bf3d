import { useEffect, useMemo } from 'react';

import { engineHost } from '~/base/servant-door';
import { brainLabelWithModel, warmBrain } from '~/guild/brains/brains';
import { startRecallIndex } from '~/guild/memory/recall-sync';
import { clearTalk } from '~/guild/people/servant-edits';
import { retryable } from '~/guild/talk/answering';
import { useTalk } from '~/guild/talk/talk-lines';
import type { ServantRecord } from '~/guild/people/servant-record';
import { useNow } from '~/ui/relative-time';

import { ServantAvatar } from '../face/avatar';
import { daySeparatorLabel } from '../line-times';
import { openBrainChoice, servantRoomOf } from '../rooms';
import { useBrains, useBrainTrouble } from '../use-brains';
import { ChatLine } from './chat-line';
import { PlaceFold } from './place-fold';
import { ClearButton, RoomButton } from './room-buttons';
import { RoomFoot } from './room-foot';
import { RoomFrame } from './room-frame';
import { roomRows } from './room-rows';
import { useTalkRoad, type TalkRoad } from './talk-roads';
import { TalkScroll } from './talk-scroll';
import { VoiceToggle } from './voice-toggle';

interface ServantChatRoomProps {
  readonly servant: ServantRecord;
  /** It stands beside the scrolls. */
  readonly side?: boolean;
  readonly onSettings?: () => void;
}

/** Where the user talks with one servant. */
export function ServantChatRoom({ servant, side = false, onSettings }: ServantChatRoomProps) {
  const { id, name, agentId, model, reasoning } = servant;
  const lines = useTalk(id);
  const rows = useMemo(() => roomRows(lines), [lines]);
  const retryLine = retryable.use((servants) => servants.get(id));
  const road = useTalkRoad(servant);
  const brain = useBrains(() => brainLabelWithModel(servant));
  const ownLine = lines.findLast(({ role }) => role === 'user')?.id;

  // What the first answer will need.
  useEffect(() => warmBrain({ agentId, model, reasoning }), [agentId, model, reasoning]);
  useEffect(startRecallIndex, []);

  const about = [servant.epithet, brain].filter(Boolean).join(' · ');
  return (
    <RoomFrame
      room={servantRoomOf(id)}
      players={[servant]}
      side={side}
      title={
        <>
          <ServantAvatar servant={servant} size="small" lit={road.isAnswering} />
          <h2>{name}</h2>
          <small>{about}</small>
        </>
      }
      tools={
        <>
          <VoiceToggle servant={servant} />
          {/* Elsewhere the settings clear what never got to the desktop, which keeps the talk. */}
          {lines.length > 0 && engineHost() && (
            <ClearButton disabled={road.isAnswering} onClear={() => clearTalk(id)} />
          )}
          {onSettings && <RoomButton icon="sliders" label="서번트 설정" onClick={onSettings} />}
        </>
      }
    >
      <TalkScroll
        lines={lines}
        speakerOf={({ role, place }) => (role === 'user' || place ? undefined : name)}
        ownLine={ownLine}
      >
        {rows.length === 0 && <EmptyRoom servant={servant} road={road} />}
        {rows.map((row) => {
          if (row.kind === 'day') return <DaySeparator key={`day ${row.at}`} at={row.at} />;
          if (row.kind === 'place') return <PlaceFold key={row.lines[0]?.id} lines={row.lines} />;
          const { line, showTime } = row;
          return (
            <ChatLine
              key={line.id}
              line={line}
              servant={servant}
              showTime={showTime}
              canRetry={road.send !== null && !road.isAnswering && line.id === retryLine}
            />
          );
        })}
      </TalkScroll>
      <RoomFoot
        lines={lines}
        label={`${name}에게 말하기`}
        room={servantRoomOf(id)}
        side={side}
        road={road}
      />
    </RoomFrame>
  );
}

interface EmptyRoomProps {
  readonly servant: ServantRecord;
  readonly road: TalkRoad;
}

function EmptyRoom({ servant, road }: EmptyRoomProps) {
  const trouble = useBrainTrouble(servant);
  const hint = trouble || road.hint;
  return (
    <div className="vk-room-empty">
      <ServantAvatar servant={servant} size="large" lit={road.isAwake && !trouble} />
      <h2>{servant.name}</h2>
      {servant.epithet && <p>{servant.epithet}</p>}
      {hint && <small>{hint}</small>}
      {trouble && (
        <button type="button" className="vk-button" onClick={() => openBrainChoice(servant.id)}>
          두뇌 고르기
        </button>
      )}
    </div>
  );
}

const DaySeparator = ({ at }: { readonly at: number }) => (
  <div className="vk-talk-day" role="separator">
    {daySeparatorLabel(at, useNow())}
  </div>
);
