import { ServantChatRoom } from './chat/chat-room';
import { useKeptKeys } from './kept-keys';
import { NobodyHere } from './nobody-here';
import { openServantRoom, openServantSettings, servantRoom, useRoomServant } from './rooms';
import { ServantSheet } from './sheet/servant-sheet';

/** The stage of the servants: a room to talk in, or the settings of who lives there. */
export function ServantRoomView() {
  const { room, mode } = servantRoom.use();
  const servant = useRoomServant(room);
  // The button that leads to the settings goes with the talk, and the other way round.
  const place = useKeptKeys<HTMLDivElement>(mode, 'header > .vk-button:last-child');
  if (!servant) return <NobodyHere />;
  const { id } = servant;
  return (
    <div ref={place} style={{ display: 'contents' }}>
      {mode === 'settings' ? (
        <ServantSheet key={id} servant={servant} onTalk={() => openServantRoom(id)} />
      ) : (
        <ServantChatRoom key={id} servant={servant} onSettings={() => openServantSettings(id)} />
      )}
    </div>
  );
}
