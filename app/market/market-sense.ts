import { hour } from '~/base/durations';
import { barFrames, type FrameId, type NewsItem, type Quote } from '~/base/market-door';

import {
  areQuotesFresh,
  chartSummaryStore,
  marketLiveStore,
  marketPrefsStore,
  newsStore,
} from './market-stores';
import { changePercent, formatChange } from './market-text';
import type { BarSummary } from './price-bars';

const lead = '사용자가 Vesk 시세 화면에서';

const headlineFreshMs = hour;
const headlineLimit = 3;
const headlineLength = 110;
const otherSymbolLimit = 8;

/** What the market screen shows. */
export interface MarketSnapshot {
  readonly symbols: readonly string[];
  readonly active: string;
  readonly frame: FrameId;
  readonly quotes: ReadonlyMap<string, Quote>;
  readonly quotesAt: number;
  readonly chart: BarSummary | null;
  /** Of the active symbol, newest first. */
  readonly news: readonly Pick<NewsItem, 'headline' | 'time'>[];
}

export function marketSnapshot(): MarketSnapshot {
  const prefs = marketPrefsStore.get();
  const { quotes, quotesAt } = marketLiveStore.get();
  const { symbol, items } = newsStore.get();
  const news = symbol === prefs.active ? items : [];
  return { ...prefs, quotes, quotesAt, chart: chartSummaryStore.get(), news };
}

/** On one line, short, and without the quotes that a servant's prompt sets around texts. */
function cleanHeadline(headline: string): string {
  const line = headline.replace(/\s+/g, ' ').replace(/["“”]/g, "'").trim();
  return line.length > headlineLength ? `${line.slice(0, headlineLength)}…` : line;
}

function directionWords(change: number | null): string {
  if (change === null) return '';
  const size = Math.abs(change);
  if (size < 0.5) return '전날과 거의 그대로다';
  const much = size >= 5 ? '크게' : size >= 2 ? '꽤' : '조금';
  return `전날보다 ${much} ${change > 0 ? '올랐다' : '내렸다'}`;
}

/**
 * What a servant is told of the market screen: the numbers on it for an answer, with `long`, or only what one would
 * bring up. "" when there is nothing fresh.
 */
export function describeMarket(snapshot: MarketSnapshot, now: number, long = false): string {
  const { active, quotes, quotesAt, news } = snapshot;
  const quote = quotes.get(active);
  if (quote?.price == null || !areQuotesFresh(quotesAt, now)) return '';
  const headlines = news.filter(({ headline }) => headline.trim() !== '');
  if (long)
    return longText(
      snapshot,
      quote,
      headlines.map(({ headline }) => headline),
    );

  const direction = directionWords(changePercent(quote));
  const [latest] = headlines;
  const isNew = latest?.time != null && now - latest.time * 1000 <= headlineFreshMs;
  return [
    `${lead} ${active} 차트를 보고 있다${direction && ` — ${direction}`}.`,
    ...(isNew
      ? [`방금 이 종목의 소식이 떴다(제목만 안다): ${cleanHeadline(latest.headline)}`]
      : []),
  ].join(' ');
}

function longText(snapshot: MarketSnapshot, quote: Quote, headlines: readonly string[]): string {
  const { active } = snapshot;
  const change = formatChange(changePercent(quote));
  const statements = [
    `${active} ${quote.price?.toFixed(2)}달러${change && `, 전날 종가보다 ${change}`}`,
    chartStatement(snapshot),
    otherSymbols(snapshot),
  ].filter((statement) => statement !== '');
  const text = `${lead} 보고 있는 것(숫자는 여기 적힌 것만 안다): ${statements.join('. ')}.`;
  if (headlines.length === 0) return text;
  const titles = headlines.slice(0, headlineLimit).map(cleanHeadline).join(' / ');
  return `${text} ${active} 의 최근 소식 제목(제목만 안다 — 내용 · 그 뒤 일은 모른다): ${titles}`;
}

function chartStatement({ chart, active, frame }: MarketSnapshot): string {
  if (chart?.symbol !== active || chart.frame !== frame) return '';
  const name = barFrames.find(({ id }) => id === frame)?.name ?? '';
  const [from, to, high, low] = [chart.from, chart.to, chart.high, chart.low].map((price) =>
    price.toFixed(2),
  );
  return `${name}봉 최근 ${chart.count}개는 ${from} → ${to}, 고가 ${high} · 저가 ${low}(봉은 15분 늦다)`;
}

function otherSymbols({ symbols, active, quotes }: MarketSnapshot): string {
  const shown = symbols.flatMap((symbol) => {
    const quote = symbol === active ? undefined : quotes.get(symbol);
    if (quote?.price == null) return [];
    const change = formatChange(changePercent(quote));
    return [`${symbol} ${quote.price.toFixed(2)}${change && `(${change})`}`];
  });
  return shown.length > 0 ? `관심종목 ${shown.slice(0, otherSymbolLimit).join(' · ')}` : '';
}
