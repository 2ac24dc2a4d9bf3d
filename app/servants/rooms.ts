import { isSecondaryWindow } from '~/base/desktop-door';
import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { channelRoomPrefix, servantRoomPrefix } from '~/guild/games/activities';
import { useChannels, type Channel } from '~/guild/groups/channels';
import { pickServant, usePicked } from '~/guild/talk/talk-lines';
import { useServants } from '~/guild/people/servants-file';
import type { ServantRecord } from '~/guild/people/servant-record';
import { isPhoneLayout } from '~/ui/phone-width';
import { showPhonePane } from '~/workspace/phone-panes';
import { switchStage } from '~/workspace/stage-switch';

import { showTab } from './sheet/shown-tab';

interface ServantRooms {
  /** The room that the stage shows: "servant:" or, of a group, "local:" and an id. */
  readonly room: string | null;
  /** The room beside the scrolls. */
  readonly side: string | null;
  /** Whether the stage shows the talk, or the settings of who lives there. */
  readonly mode: 'chat' | 'settings';
}

/** What is open of the servants' rooms on this device. */
export const servantRoom = createStore<ServantRooms>(
  { room: null, side: null, mode: 'chat' },
  { key: 'vesk-servant-room-v1', restore: restoreRooms },
);

function restoreRooms(saved: unknown): ServantRooms {
  const { room, side, mode } = fieldsOf(saved);
  const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);
  return {
    room: textOrNull(room),
    side: textOrNull(side),
    mode: mode === 'settings' ? 'settings' : 'chat',
  };
}

export const servantRoomOf = (servantId: string): string => servantRoomPrefix + servantId;
export const localRoomOf = (channelId: string): string => channelRoomPrefix + channelId;

/** The id of the group room that a key names; null for any other room. */
export const localRoomId = (room: string | null): string | null =>
  room?.startsWith(channelRoomPrefix) ? room.slice(channelRoomPrefix.length) : null;

/** For screens: the group room of a key, if there still is one. */
export function useRoomChannel(room: string | null): Channel | null {
  const id = localRoomId(room);
  return useChannels().find((channel) => channel.id === id) ?? null;
}

/**
 * For screens: who lives in the room; for one that is no more, whoever was talked with last. Nobody lives in a
 * window beside the main one: it would go on showing what was said when it opened.
 */
export function useRoomServant(room: string | null): ServantRecord | null {
  const servants = useServants();
  const picked = usePicked();
  if (isSecondaryWindow()) return null;
  return servants.find(({ id }) => room === servantRoomOf(id)) ?? picked;
}

/** Shows the talk with a servant or its settings on the stage, for whoever is there already. */
export function showServant(servantId: string, mode: ServantRooms['mode']): void {
  pickServant(servantId);
  servantRoom.set((rooms) => ({ ...rooms, room: servantRoomOf(servantId), mode }));
}

/** The servant that was just made: its settings open with the name ready to be written over. */
export const newcomer = createStore<string | null>(null);

function goToStage(): void {
  switchStage('servants');
  if (isPhoneLayout()) showPhonePane('main');
}

/** Goes to where one talks with the servant. */
export function openServantRoom(servantId: string): void {
  showServant(servantId, 'chat');
  goToStage();
}

/** Goes to a group room. */
export function openLocalRoom(channelId: string): void {
  servantRoom.set((rooms) => ({ ...rooms, room: localRoomOf(channelId), mode: 'chat' }));
  goToStage();
}

/** Goes to where one chooses what answers for the servant. */
export function openBrainChoice(servantId: string): void {
  showTab('brain');
  showServant(servantId, 'settings');
  goToStage();
}

/** The room is no more: the stage goes back to whoever was talked with last. */
export const closeRoom = (): void => servantRoom.set((rooms) => ({ ...rooms, room: null }));

/** Shows a room beside the scrolls. */
export function openSideRoom(room: string): void {
  if (room.startsWith(servantRoomPrefix)) {
    pickServant(room.slice(servantRoomPrefix.length));
  }
  servantRoom.set((rooms) => ({ ...rooms, side: room }));
}
