import { jsonIn } from '~/base/fields';

import { joinLines } from '../talk/other-talk';
import {
  channelLive,
  channels,
  channelsKey,
  liveKey,
  mostLines,
  restoreChannels,
  restoreLive,
  type Channel,
} from './channels';
import { leaveFloor, resumeLive } from './floor-loop';

/** Takes over what another window does with the group rooms, as the talk does. */
export function followOtherRooms(): () => void {
  const follow = ({ key, oldValue, newValue }: StorageEvent) => {
    if (key === liveKey) {
      channelLive.set(restoreLive(jsonIn(newValue)));
      resumeLive();
    }
    if (key !== channelsKey) return;
    const [before, theirs] = [oldValue, newValue].map((saved) => restoreChannels(jsonIn(saved)));
    if (!before || !theirs) return;
    const mine = channels.get().channels;
    const joined = joinRooms(before.channels, mine, theirs.channels);
    if (joined === mine) return;
    channels.set({ channels: joined });
    for (const { id, lines } of Object.values(joined)) {
      const known = new Set(mine[id]?.lines.map((line) => line.id));
      if (lines.some((line) => line.by === 'user' && !known.has(line.id))) leaveFloor(id);
    }
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}

type Rooms = Readonly<Record<string, Channel>>;

/** This window's rooms with what another one changed since `before`. */
export function joinRooms(before: Rooms, mine: Rooms, theirs: Rooms): Rooms {
  const rooms = Object.values({ ...theirs, ...mine }).flatMap((room) => {
    const [was, own, other] = [before[room.id], mine[room.id], theirs[room.id]];
    if (!other) return was ? [] : [room];
    // A room that is only there was opened in the other window, or has been deleted in this one.
    if (!own) return was ? [] : [other];
    return [joinRoom(was ?? own, own, other)];
  });
  const isUnchanged =
    rooms.length === Object.keys(mine).length && rooms.every((room) => room === mine[room.id]);
  return isUnchanged ? mine : Object.fromEntries(rooms.map((room) => [room.id, room]));
}

function joinRoom(was: Channel, own: Channel, other: Channel): Channel {
  const lines = joinLines(was.lines, own.lines, other.lines).slice(-mostLines);
  const name = other.name === was.name ? own.name : other.name;
  const members = [...new Set([...own.members, ...other.members])].filter((id) =>
    // Whoever came stays, and whoever was sent away in either window is gone.
    was.members.includes(id) ? own.members.includes(id) && other.members.includes(id) : true,
  );
  const joined = { ...own, name, members, lines };
  return JSON.stringify(joined) === JSON.stringify(own) ? own : joined;
}
