import type { BrokerOrder, Quote } from '~/base/market-door';
import { clockOf, exactClockOf, toDayKey, twoDigits, weekdayLetters } from '~/grammar/days';

type Missing = null | undefined;

/** The change since the previous close in percent; null where it can't be told. */
export function changePercent({ price, base }: Pick<Quote, 'price' | 'base'>): number | null {
  return price == null || !base ? null : (price / base - 1) * 100;
}

const grouped = new Intl.NumberFormat('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** A price as "1,234.50". */
export const formatPrice = (price: number | Missing): string =>
  price == null ? '—' : grouped.format(price);

/** Dollars won or lost as "+4.19". */
export const formatGain = (gain: number | Missing): string =>
  gain == null ? '—' : `${gain > 0 ? '+' : ''}${gain.toFixed(2)}`;

/** A change in percent as "+1.23%". */
export const formatChange = (percent: number | Missing): string =>
  percent == null ? '' : `${formatGain(percent)}%`;

/** Joins a class that colours what rises and what falls. It begins with a blank. */
export function changeClass(change: number | Missing): string {
  if (!change) return '';
  return change > 0 ? ' is-up' : ' is-down';
}

/** A number of shares as "1.23B", "4.56M", "7.8K" or "950". */
export function formatVolume(volume: number | Missing): string {
  if (volume == null) return '—';
  if (volume >= 1e9) return `${(volume / 1e9).toFixed(2)}B`;
  if (volume >= 1e6) return `${(volume / 1e6).toFixed(2)}M`;
  if (volume >= 1e3) return `${(volume / 1e3).toFixed(1)}K`;
  return String(Math.round(volume));
}

/** The broker's words for how an order stands, as far as orders of a ticket come to them. */
const orderStates: ReadonlyMap<string, string> = new Map([
  ['accepted', '접수됨'],
  ['pending_new', '접수 중'],
  ['new', '기다리는 중'],
  ['held', '기다리는 중'],
  ['partially_filled', '체결 중'],
  ['filled', '체결됨'],
  ['done_for_day', '오늘은 끝남'],
  ['pending_cancel', '거두는 중'],
  ['canceled', '거둠'],
  ['expired', '기한이 지남'],
  ['rejected', '거절됨'],
]);

/** How an order stands, such as "체결됨" or "거둠 · 2주 체결". */
export function formatOrderState({
  status,
  filled,
}: Pick<BrokerOrder, 'status' | 'filled'>): string {
  const name = orderStates.get(status) ?? status;
  return filled > 0 && status !== 'filled' ? `${name} · ${filled}주 체결` : name;
}

/** The local time of day as "09:05:07". */
export function formatClock(seconds: number | Missing): string {
  if (seconds == null) return '';
  return exactClockOf(new Date(seconds * 1000));
}

/** When the market opens next, such as "23:30", and "월요일 23:30" when that isn't today; "" while nobody knows. */
export function formatOpening(seconds: number | Missing, now: number): string {
  if (seconds == null) return '';
  const date = new Date(seconds * 1000);
  const isToday = toDayKey(date) === toDayKey(now);
  return `${isToday ? '' : `${weekdayLetters[date.getDay()]}요일 `}${clockOf(date)}`;
}

/** The local day and time as "03-04 09:05". */
export function formatStamp(seconds: number | Missing): string {
  if (seconds == null) return '';
  const date = new Date(seconds * 1000);
  const day = [date.getMonth() + 1, date.getDate()].map(twoDigits).join('-');
  return `${day} ${clockOf(date)}`;
}
