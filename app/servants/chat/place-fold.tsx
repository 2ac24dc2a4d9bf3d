import { allChannels } from '~/guild/groups/channels';
import type { TalkLine } from '~/guild/talk/talk-lines';
import { Icon } from '~/ui/icon';

import { openLocalRoom } from '../rooms';

import './place-fold.css';

/** What a servant said at a game, as one line of its own talk. All of it stands in the game's group room. */
export function PlaceFold({ lines }: { readonly lines: readonly TalkLine[] }) {
  const place = lines[0]?.place ?? '';
  const open = () => {
    const room = allChannels().find(({ name }) => name === place);
    if (room) openLocalRoom(room.id);
  };
  return (
    <button
      type="button"
      className="vk-place-fold"
      title={`${place} 단톡방에서 보기`}
      onClick={open}
    >
      <Icon id="gamepad" />
      <span>
        {place}에서 혼잣말{lines.length > 1 && ` ${lines.length}개`}
      </span>
      <q>{lines.at(-1)?.text}</q>
    </button>
  );
}
