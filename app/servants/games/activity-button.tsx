import { engineHost } from '~/base/servant-door';
import { useRoomGame } from '~/guild/games/activities';
import type { ServantRecord } from '~/guild/people/servant-record';

import { RoomButton } from '../chat/room-buttons';
import { activityFolded, activitySetupOpen, toggleRoom, useActivityShown } from './activity-shown';

interface ActivityButtonProps {
  readonly room: string;
  /** The servants of the room. */
  readonly players: readonly ServantRecord[];
  readonly disabled: boolean;
}

/** Begins a game in the room; with one there, folds it away and back. */
export function ActivityButton({ room, players, disabled }: ActivityButtonProps) {
  const game = useRoomGame(room);
  const isShown = useActivityShown(room);
  const isSetUp = activitySetupOpen.use((rooms) => rooms.has(room));
  // Servants play where their brains are.
  if (!game && !engineHost()) return null;
  const noun = game?.kind === 'mahjong' ? '마작 탁' : '체스판';
  const invitation =
    players.length > 0
      ? '액티비티 — 서번트와 체스 · 리치마작'
      : '서번트를 초대하면 같이 놀 수 있어요';
  return (
    <RoomButton
      icon="gamepad"
      size={14}
      label={game ? `${noun} ${isShown ? '접기' : '펴기'}` : invitation}
      title={disabled ? '두뇌가 준비되면 같이 놀 수 있어요' : undefined}
      pressed={game ? isShown : isSetUp}
      disabled={disabled || (!game && players.length === 0)}
      onClick={() => toggleRoom(game ? activityFolded : activitySetupOpen, room)}
    />
  );
}
