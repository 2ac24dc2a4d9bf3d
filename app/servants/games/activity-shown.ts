import { useEffect, useLayoutEffect } from 'react';

import { createStore, type Store } from '~/base/store';
import { useRoomGame } from '~/guild/games/activities';

type Rooms = ReadonlySet<string>;

/** The rooms in which the user chooses a game to play. */
export const activitySetupOpen = createStore<Rooms>(new Set());

/** The rooms whose game is folded away. */
export const activityFolded = createStore<Rooms>(new Set());

export const toggleRoom = (rooms: Store<Rooms>, room: string): void =>
  rooms.set((before) => (before.has(room) ? without(before, room) : new Set([...before, room])));

export const closeSetup = (room: string): void =>
  activitySetupOpen.set((rooms) => without(rooms, room));

const without = (rooms: Rooms, room: string): Rooms =>
  new Set([...rooms].filter((one) => one !== room));

/** The rooms in which the user has just begun a game. */
const begun = new Set<string>();

/** Takes the focus to the game that is about to begin. */
export const expectGame = (room: string): unknown => begun.add(room);

/**
 * For a game: as it begins, the focus goes on to what `selector` finds, unless the user went elsewhere. It may wait at
 * the button that folds the game away.
 */
export function useFirstFocus(room: string, selector: string): void {
  useEffect(() => {
    if (!begun.delete(room)) return;
    const held = document.activeElement;
    const isWaiting = held === document.body || held?.closest('.vk-room-head');
    if (isWaiting) document.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  }, [room, selector]);
}

/** The rooms whose game stands on the stage: beside it, it isn't drawn again. */
const activityStaged = createStore<Rooms>(new Set());

/** For screens: whether a room shows its game, here on the stage or beside it. */
export function useActivityHere(room: string, side: boolean): boolean {
  const isShown = useActivityShown(room);
  const isStaged = activityStaged.use((rooms) => rooms.has(room));
  // Before anything is drawn, so that it is never seen twice.
  useLayoutEffect(() => {
    if (side || !isShown) return undefined;
    activityStaged.set((rooms) => new Set([...rooms, room]));
    return () => activityStaged.set((rooms) => without(rooms, room));
  }, [room, side, isShown]);
  return isShown && !(side && isStaged);
}

/** For screens: whether the room's game is to be seen. */
export function useActivityShown(room: string): boolean {
  const isFolded = activityFolded.use((rooms) => rooms.has(room));
  return useRoomGame(room) !== null && !isFolded;
}
