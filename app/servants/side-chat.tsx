import { brainLabel } from '~/guild/brains/brains';
import { ServantApi } from '~/guild/servant-api';
import type { ServantRecord } from '~/guild/people/servant-record';
import { Picker } from '~/ui/picker';

import { ServantChatRoom } from './chat/chat-room';
import { ServantAvatar } from './face/avatar';
import { NobodyHere } from './nobody-here';
import { openSideRoom, servantRoom, useRoomServant } from './rooms';
import { useBrains } from './use-brains';

import './side-chat.css';

/** The talk with a servant beside the scrolls. */
export function SideChat() {
  const servant = useRoomServant(servantRoom.use((rooms) => rooms.side));
  if (!servant) return <NobodyHere />;
  return (
    <div className="vk-side-chat">
      <div className="vk-room-pick">
        <RoomPicker servant={servant} />
      </div>
      <ServantChatRoom key={servant.id} servant={servant} side />
    </div>
  );
}

/** Chooses with whom one talks. */
function RoomPicker({ servant }: { readonly servant: ServantRecord }) {
  const servants = ServantApi.useServants();
  const isAnswering = ServantApi.useAnswering(servant.id);
  const brain = useBrains(() => brainLabel(servant));
  return (
    <Picker
      label="대화 상대"
      className="vk-button"
      options={servants.map((other) => ({
        id: other.id,
        name: [other.name, brainLabel(other)].filter(Boolean).join(' · '),
      }))}
      chosen={servant.id}
      onChoose={openSideRoom}
    >
      <ServantAvatar servant={servant} size="tiny" lit={isAnswering} />
      <b>{servant.name}</b>
      <small>{brain}</small>
    </Picker>
  );
}
