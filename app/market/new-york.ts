import type { MarketClock } from '~/base/market-door';

type SessionId = 'overnight' | 'pre' | 'regular' | 'after' | 'closed';

interface MarketSession {
  readonly id: SessionId;
  readonly name: string;
  /** The time in New York, such as "09:30". */
  readonly clock: string;
  /** How long it still lasts, in ms; null while the market is closed. */
  readonly left: number | null;
}

const sessionNames: Readonly<Record<SessionId, string>> = {
  overnight: '야간',
  pre: '장전',
  regular: '정규장',
  after: '장후',
  closed: '닫힘',
};

const newYork = new Intl.DateTimeFormat('en', {
  timeZone: 'America/New_York',
  hourCycle: 'h23',
  weekday: 'short',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});

const newYorkParts = (instant: number): ReadonlyMap<string, string> =>
  new Map(newYork.formatToParts(instant).map(({ type, value }) => [type, value]));

/** The day in New York, such as "2026-03-04", of a time in seconds. */
export function newYorkDate(seconds: number): string {
  const parts = newYorkParts(seconds * 1000);
  return [parts.get('year'), parts.get('month'), parts.get('day')].join('-');
}

/**
 * Whether the regular market is open at an instant in ms, by what the broker's clock said last. That holds until the
 * next opening: then nobody knows before it is asked again.
 */
export const isMarketOpen = (clock: MarketClock | null, instant: number): boolean | undefined =>
  clock?.nextOpen != null && clock.nextOpen * 1000 <= instant ? undefined : clock?.open;

/** An hour of the New York day, in minutes. */
const at = (hour: number, minute = 0): number => hour * 60 + minute;

/**
 * The trading session at an instant in ms. `open` is what the broker's clock says of the regular market, which
 * knows the holidays.
 */
export function nySession(instant: number, open?: boolean): MarketSession {
  const parts = newYorkParts(instant);
  const [hour, minute, second] = ['hour', 'minute', 'second'].map((part) =>
    Number(parts.get(part)),
  );
  const now = at(hour ?? 0, minute);
  const clock = `${parts.get('hour')}:${parts.get('minute')}`;
  const until = (id: SessionId, end: number): MarketSession => {
    const left = (end - now) * 60_000 - (second ?? 0) * 1000;
    return { id, name: sessionNames[id], clock, left };
  };
  const closed = (name = sessionNames.closed): MarketSession => ({
    id: 'closed',
    name,
    clock,
    left: null,
  });

  const day = parts.get('weekday');
  const evening = now >= at(20);
  if (day === 'Sat' || (day === 'Sun' && !evening) || (day === 'Fri' && evening)) return closed();
  if (now < at(4)) return until('overnight', at(4));
  if (now < at(9, 30)) return until('pre', at(9, 30));
  if (now < at(16)) return open === false ? closed('휴장') : until('regular', at(16));
  if (now < at(20)) return until('after', at(20));
  return until('overnight', at(24 + 4));
}

/** A span of time as "2시간 5분", "5분" or "30초". */
export function formatLeft(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  if (hours > 0) return `${hours}시간 ${minutes}분`;
  return minutes > 0 ? `${minutes}분` : `${seconds}초`;
}

/**
 * Why an order would not fill at once, or "". `nextOpen` is the local time at which the next regular session
 * begins, or "" while nobody knows.
 */
export function sessionWaitHint(
  session: SessionId,
  type: 'market' | 'limit',
  extended: boolean,
  nextOpen: string,
): string {
  if (session === 'regular') return '';
  const atEdge = session === 'pre' || session === 'after';
  if (type === 'limit' && extended) {
    return atEdge
      ? ''
      : '지금은 장전 · 장후도 아니에요 — 이 주문은 장전(뉴욕 04시)이 열리면 걸려요.';
  }
  const order = type === 'market' ? '시장가 주문은' : '이 주문은';
  const opening = nextOpen ? `정규장이 열리는 ${nextOpen}` : '정규장이 열릴 때';
  const wait = `지금은 정규장이 아니라 ${order} ${opening}까지 기다려요.`;
  if (!atEdge) return wait;
  return type === 'market'
    ? `${wait} 지금 체결하려면 지정가로 바꾸고 '장전 · 장후에도' 를 켜세요.`
    : `${wait} 지금 걸려면 '장전 · 장후에도' 를 켜세요.`;
}
