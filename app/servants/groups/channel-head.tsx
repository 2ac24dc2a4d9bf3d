import { useState } from 'react';

import {
  channelById,
  inviteToChannel,
  leaveChannel,
  renameChannel,
  type Channel,
} from '~/guild/groups/channels';
import type { ServantRecord } from '~/guild/people/servant-record';
import { useServants } from '~/guild/people/servants-file';
import { isLeft } from '~/ui/left-field';
import { Menu } from '~/ui/menu';
import type { PointerPlace } from '~/ui/pointer-follow';

import { ServantAvatar } from '../face/avatar';
import { leaveByEnter } from '../sheet/profile-field';

import '../name-field.css';

interface ChannelHeadProps {
  readonly channel: Channel;
  readonly members: readonly ServantRecord[];
}

/** The name of a group room, and who lives there. */
export function ChannelHead({ channel, members }: ChannelHeadProps) {
  const { id, name } = channel;
  const speakers = new Set(
    channel.lines.filter(({ status }) => status === 'running').map(({ by }) => by),
  );
  return (
    <>
      <input
        key={name}
        className="vk-name"
        aria-label="단톡방 이름"
        title="이 기기에만 있는 단톡방"
        maxLength={40}
        defaultValue={name}
        autoComplete="off"
        spellCheck={false}
        onKeyDown={leaveByEnter}
        onBlur={(event) => {
          if (!isLeft(event)) return;
          const { currentTarget } = event;
          renameChannel(id, currentTarget.value);
          currentTarget.value = channelById(id)?.name ?? name;
        }}
      />
      <span className="vk-members">
        {members.map((servant) => (
          <button
            key={servant.id}
            type="button"
            title={`${servant.name} — 누르면 내보내요`}
            aria-label={`${servant.name} 내보내기`}
            onClick={() => leaveChannel(id, servant.id)}
          >
            <ServantAvatar servant={servant} size="small" lit={speakers.has(servant.id)} />
          </button>
        ))}
        <InviteButton channel={channel} />
      </span>
      <span className="vk-room-gap" />
    </>
  );
}

/** Brings servants into the room, as long as there are others. */
function InviteButton({ channel: { id, members } }: { readonly channel: Channel }) {
  const others = useServants().filter((servant) => !members.includes(servant.id));
  const [menuAt, setMenuAt] = useState<PointerPlace | null>(null);
  if (others.length === 0) return null;
  const inviteAll = () => {
    for (const servant of others) inviteToChannel(id, servant.id);
  };
  const items = others.map((servant) => ({
    label: servant.name,
    icon: <ServantAvatar servant={servant} size="tiny" />,
    run: () => inviteToChannel(id, servant.id),
  }));
  return (
    <>
      <button
        type="button"
        className="vk-button is-quiet"
        aria-label="서번트 초대"
        aria-haspopup="menu"
        aria-expanded={menuAt !== null}
        onClick={({ currentTarget }) => {
          const { left, bottom } = currentTarget.getBoundingClientRect();
          setMenuAt({ x: left, y: bottom + 4 });
        }}
      >
        + 초대
      </button>
      {menuAt && (
        <Menu
          label="서번트 초대"
          at={menuAt}
          items={
            others.length > 1
              ? [{ label: `모두 초대 (${others.length})`, run: inviteAll }, ...items]
              : items
          }
          onClose={() => setMenuAt(null)}
        />
      )}
    </>
  );
}
