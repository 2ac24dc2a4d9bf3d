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

/** For screens: whether the room's game is to be seen. */
export function useActivityShown(room: string): boolean {
  const isFolded = activityFolded.use((rooms) => rooms.has(room));
  return useRoomGame(room) !== null && !isFolded;
}
