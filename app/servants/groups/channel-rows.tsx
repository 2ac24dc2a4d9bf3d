import { useChannels } from '~/guild/groups/channels';
import { Icon } from '~/ui/icon';

import { localRoomOf } from '../rooms';

interface ChannelRowsProps {
  /** The key of the room that is open. */
  readonly active: string | null;
  readonly onOpen: (channelId: string) => void;
}

/** The group rooms of this device, above the servants. */
export const ChannelRows = ({ active, onOpen }: ChannelRowsProps) =>
  useChannels().map(({ id, name }) => (
    <button
      key={id}
      type="button"
      className="vk-who"
      aria-current={active === localRoomOf(id) ? 'page' : undefined}
      title="이 기기에만 있는 서번트 단톡방 — 서버로 보내지 않아요"
      onClick={() => onOpen(id)}
    >
      <i className="vk-face is-small is-icon">
        <Icon id="house" />
      </i>
      <span>
        <b>{name}</b>
        <small>이 기기</small>
      </span>
    </button>
  ));
