import { day, hour, minute } from '~/base/durations';
import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { servantValues } from '../people/servant-values';
import type { TalkLine } from '../talk/talk-lines';
import { shortText } from '../words/model-json';
import type { Thought } from './thoughts';

/** Something that a servant means to think over again after a while. */
interface LaterThought {
  readonly id: string;
  /** Why, in inner speech. */
  readonly reason: string;
  readonly at: number;
  readonly due: number;
}

type LaterThoughts = readonly LaterThought[];

const longest = 3 * day;
const longestReason = 120;
const most = 12;

/** What a model asked for after an answer, or null where it asked for nothing. */
export function readLater(value: unknown, now: number, id: string): LaterThought | null {
  const { 까닭: why, 분: asked } = fieldsOf(value);
  const reason = shortText(why, longestReason);
  const minutes = numberOr(asked, 0);
  if (reason === '' || minutes <= 0) return null;
  return { id, reason, at: now, due: now + clamp(minutes * minute, 10 * minute, longest) };
}

/** Also what fell due only at the end is there for an hour. */
const isAlive = ({ at, due }: LaterThought, now: number): boolean =>
  now < Math.max(at + longest, due + hour);

export const dueLater = (list: LaterThoughts, now: number): LaterThoughts =>
  list.filter((item) => item.due <= now && isAlive(item, now));

/** The thoughts of a servant with those that fell due, and without those that are settled. */
export function mergeDueLater(
  pool: readonly Thought[],
  list: LaterThoughts,
  now: number,
): readonly Thought[] {
  const due = dueLater(list, now);
  const isDue = new Set(due.map(({ id }) => id));
  const kept = pool.filter(({ id, origin }) => origin !== 'later' || isDue.has(id));
  const known = new Set(kept.map(({ id }) => id));
  const added = due
    .filter(({ id }) => !known.has(id))
    .map(({ id, reason, due: at }): Thought => ({
      id,
      text: reason,
      source: 'later',
      quick: false,
      at,
      origin: 'later',
    }));
  return [...kept, ...added];
}

/** The put-off thoughts that turned out to be settled. */
export const rejectedLaterIds = (pool: readonly Thought[]): readonly string[] =>
  pool
    .filter(({ origin, rating }) => origin === 'later' && rating !== undefined && rating <= 1)
    .map(({ id }) => id);

/** What the user said since a thought was put off. */
export const heardSince = (
  { at }: LaterThought,
  lines: readonly Pick<TalkLine, 'text' | 'at'>[],
): readonly string[] =>
  lines
    .filter((line) => line.at > at && line.text.trim() !== '')
    .toSorted((a, b) => a.at - b.at)
    .slice(-12)
    .map(({ text }) => text.trim());

interface LaterState {
  readonly items: LaterThoughts;
}

const store = servantValues<LaterState>(
  'vesk-servant-later-v1',
  (saved) => {
    const { items } = fieldsOf(saved);
    return { items: Array.isArray(items) ? items.flatMap(readSaved) : [] };
  },
  { items: [] },
);

function readSaved(item: unknown): LaterThoughts {
  const { id, reason, at, due } = fieldsOf(item);
  const isWhole = typeof reason === 'string' && typeof at === 'number' && typeof due === 'number';
  return isWhole ? [{ id: typeof id === 'string' ? id : `later:${at}`, reason, at, due }] : [];
}

/** What the servant has put off, oldest first. */
export const getLater = (servantId: string): LaterThoughts => store.get(servantId).items;

function changeLater(servantId: string, change: (items: LaterThoughts) => LaterThoughts): void {
  store.change(servantId, (state) => {
    const items = change(state.items);
    const isSame =
      items.length === state.items.length && items.every((item, at) => item === state.items[at]);
    return isSame ? state : { items };
  });
}

const without = (items: LaterThoughts, id: string) => items.filter((item) => item.id !== id);

export const scheduleLater = (servantId: string, item: LaterThought | null): void =>
  changeLater(servantId, (items) =>
    item ? [...without(items, item.id), item].toSorted((a, b) => a.at - b.at).slice(-most) : items,
  );

export const dropLater = (servantId: string, id: string): void =>
  changeLater(servantId, (items) => without(items, id));

/** Forgets what was put off too long ago. */
export const expireLater = (servantId: string, now: number): void =>
  changeLater(servantId, (items) => items.filter((item) => isAlive(item, now)));
