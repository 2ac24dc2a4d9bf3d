import { sql } from 'kysely';

import { minute } from '~/base/durations';

import { Refusal } from '../site-call';
import type { SiteDatabase, SiteStore } from '../store/site-database';

const limits = {
  /** Wrong passwords for an address from one computer. */
  password: { most: 10, period: minute },
  /** Whatever somebody could guess, from one computer. */
  computer: { most: 100, period: minute },
  /** Mails to an address. */
  mail: { most: 5, period: 60 * minute },
};

type TryKind = keyof typeof limits;

/** What counts as one computer: of the newer addresses everybody has as many as they like in a network. */
export function computerOf(address: string): string {
  if (!address.includes(':') || address.includes('.')) return address;
  const [start = ''] = address.split('::');
  return [...start.split(':'), '0', '0', '0', '0'].slice(0, 4).join(':');
}

/**
 * How often each was counted here lately. Whom that alone refuses costs the database nothing: a flood of tries
 * would keep it from everybody else.
 */
const counts = new WeakMap<SiteDatabase, Map<string, number>>();

function countHere(db: SiteDatabase, subject: string, period: number): number {
  const known = counts.get(db) ?? new Map<string, number>();
  counts.set(db, known);
  const count = (known.get(subject) ?? 0) + 1;
  if (count === 1) setTimeout(() => known.delete(subject), period).unref();
  known.set(subject, count);
  return count;
}

/**
 * Counts a try before it is made, so that many at once don't slip through, and refuses one too many.
 * `forgetTries` takes back those that turn out to be right.
 */
export async function mayTry(db: SiteStore, kind: TryKind, who: string): Promise<void> {
  const subject = `${kind} ${who}`;
  const { most, period } = limits[kind];
  const isTooMany =
    countHere(db, subject, period) > most || (await countTry(db, subject, period)) > most;
  if (!isTooMany) return;
  throw new Refusal(429, 'RATE_LIMITED', '요청이 너무 잦아요. 잠시 뒤에 다시 시도해 주세요.');
}

/** Resolves to how many there were in this period, at all sites that run side by side. */
async function countTry(db: SiteStore, subject: string, period: number): Promise<number> {
  const now = Date.now();
  const { rows } = await db.change((change) =>
    sql<{ count: number }>`
    insert into tries (subject, count, until) values (${subject}, 1, ${now + period})
    on conflict (subject) do update set
      count = case when tries.until <= ${now} then 1 else tries.count + 1 end,
      until = case when tries.until <= ${now} then excluded.until else tries.until end
    returning count`.execute(change),
  );
  return rows[0]?.count ?? 0;
}

export async function forgetTries(db: SiteDatabase, kind: TryKind, who: string): Promise<void> {
  const subject = `${kind} ${who}`;
  counts.get(db)?.delete(subject);
  await db.deleteFrom('tries').where('subject', '=', subject).execute();
}
