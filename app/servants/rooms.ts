import { isSecondaryWindow } from '~/base/desktop-door';
import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { ServantApi } from '~/guild/servant-api';
import type { ServantRecord } from '~/guild/people/servant-record';
import { isPhoneLayout } from '~/ui/phone-width';
import { showPhonePane } from '~/workspace/phone-panes';
import { switchStage } from '~/workspace/stage-switch';

interface ServantRooms {
  /** The room that the stage shows: "servant:" and an id. */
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
  const textOf = (value: unknown) => (typeof value === 'string' ? value : null);
  return {
    room: textOf(room),
    side: textOf(side),
    mode: mode === 'settings' ? 'settings' : 'chat',
  };
}

const roomOf = (servantId: string): string => `servant:${servantId}`;

/**
 * For screens: who lives in the room; for one that is no more, whoever was talked with last. Nobody lives in a
 * window beside the main one: it would go on showing what was said when it opened.
 */
export function useRoomServant(room: string | null): ServantRecord | null {
  const servants = ServantApi.useServants();
  const picked = ServantApi.usePicked();
  if (isSecondaryWindow()) return null;
  return servants.find(({ id }) => room === roomOf(id)) ?? picked;
}

function showInStage(servantId: string, mode: ServantRooms['mode']): void {
  ServantApi.pickServant(servantId);
  servantRoom.set((rooms) => ({ ...rooms, room: roomOf(servantId), mode }));
}

/** Goes to where one talks with the servant. */
export function openServantRoom(servantId: string): void {
  showInStage(servantId, 'chat');
  switchStage('servants');
  if (isPhoneLayout()) showPhonePane('main');
}

/** Shows the servant's settings in its room. */
export const openServantSettings = (servantId: string): void => showInStage(servantId, 'settings');

/** Shows a servant's room beside the scrolls. */
export function openSideRoom(servantId: string): void {
  ServantApi.pickServant(servantId);
  servantRoom.set((rooms) => ({ ...rooms, side: roomOf(servantId) }));
}
