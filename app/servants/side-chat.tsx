import type { ReactNode } from 'react';

import { brainLabel } from '~/guild/brains/brains';
import { useChannels } from '~/guild/groups/channels';
import { useAnswering } from '~/guild/talk/answering';
import { useServants } from '~/guild/people/servants-file';
import type { ServantRecord } from '~/guild/people/servant-record';
import { Icon } from '~/ui/icon';
import { Picker } from '~/ui/picker';

import { ServantChatRoom } from './chat/chat-room';
import { VoiceToggle } from './chat/voice-toggle';
import { ServantAvatar } from './face/avatar';
import { ChannelRoom } from './groups/channel-room';
import { NobodyHere } from './nobody-here';
import {
  localRoomOf,
  openSideRoom,
  servantRoom,
  servantRoomOf,
  useRoomChannel,
  useRoomServant,
} from './rooms';
import { useBrains } from './use-brains';

import './side-chat.css';

/** The talk with a servant, or with several, beside the scrolls. */
export function SideChat() {
  const side = servantRoom.use((rooms) => rooms.side);
  const channel = useRoomChannel(side);
  const servant = useRoomServant(side);
  if (!servant) return <NobodyHere room={side} />;
  if (channel) {
    return (
      <div className="vk-side-chat">
        <div className="vk-room-pick">
          <RoomPicker room={localRoomOf(channel.id)}>
            <Icon id="house" />
            <b>{channel.name}</b>
            <small>이 기기</small>
          </RoomPicker>
        </div>
        <ChannelRoom key={channel.id} id={channel.id} side />
      </div>
    );
  }
  return (
    <div className="vk-side-chat">
      <div className="vk-room-pick">
        <RoomPicker room={servantRoomOf(servant.id)}>
          <PickedServant servant={servant} />
        </RoomPicker>
        <VoiceToggle servant={servant} />
      </div>
      <ServantChatRoom key={servant.id} servant={servant} side />
    </div>
  );
}

function PickedServant({ servant }: { readonly servant: ServantRecord }) {
  const isAnswering = useAnswering(servant.id);
  const brain = useBrains(() => brainLabel(servant));
  return (
    <>
      <ServantAvatar servant={servant} size="tiny" lit={isAnswering} />
      <b>{servant.name}</b> {brain !== servant.name && <small>{brain}</small>}
    </>
  );
}

interface RoomPickerProps {
  /** The key of the room that is open. */
  readonly room: string;
  readonly children: ReactNode;
}

/** Chooses with whom one talks. */
function RoomPicker({ room, children }: RoomPickerProps) {
  const servants = useServants();
  const channels = useChannels();
  return (
    <Picker
      label="대화 상대"
      className="vk-button"
      options={[
        ...servants.map((servant) => ({
          id: servantRoomOf(servant.id),
          name: [...new Set([servant.name, brainLabel(servant)])].filter(Boolean).join(' · '),
        })),
        ...channels.map(({ id, name }) => ({ id: localRoomOf(id), name: `⌂ ${name}` })),
      ]}
      chosen={room}
      onChoose={openSideRoom}
    >
      {children}
    </Picker>
  );
}
