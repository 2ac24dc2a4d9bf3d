import { useEffect, useRef } from 'react';

import { ServantChatRoom } from './chat/chat-room';
import { openServantRoom, openServantSettings, servantRoom, useRoomServant } from './rooms';
import { ServantSheet } from './sheet/servant-sheet';

/** The stage of the servants: a room to talk in, or the settings of who lives there. */
export function ServantRoomView() {
  const { room, mode } = servantRoom.use();
  const servant = useRoomServant(room);
  const place = useKeptKeys(mode);
  if (!servant) return <p className="vk-empty">계약한 서번트가 없어요.</p>;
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

/** The button that leads from the talk to the settings goes with the talk: the keys go to the one that leads back. */
function useKeptKeys(mode: string) {
  const place = useRef<HTMLDivElement>(null);
  const before = useRef(mode);
  useEffect(() => {
    const hasChanged = before.current !== mode;
    before.current = mode;
    if (!hasChanged || document.activeElement !== document.body) return;
    const back = 'header > .vk-button:last-child';
    place.current?.querySelector<HTMLElement>(back)?.focus({ preventScroll: true });
  }, [mode]);
  return place;
}
