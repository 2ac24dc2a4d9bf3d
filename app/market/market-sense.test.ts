import { expect, test } from 'vitest';

import type { Quote } from '~/base/market-door';

import { describeMarket, type MarketSnapshot } from './market-sense';
import { marketMentionPattern } from './ticker-names';

const now = 10_000_000;
const quote = (symbol: string, price: number | null, base: number | null = 100): Quote => ({
  symbol,
  price,
  base,
  bid: null,
  bidSize: null,
  ask: null,
  askSize: null,
  dayOpen: null,
  dayHigh: null,
  dayLow: null,
  dayVolume: null,
  live: true,
});
const quotesOf = (...quotes: readonly Quote[]) => new Map(quotes.map((one) => [one.symbol, one]));
const snapshot: MarketSnapshot = {
  symbols: ['NVDA', 'TSLA'],
  active: 'NVDA',
  frame: '5m',
  quotes: quotesOf(quote('NVDA', 1234.5, 1200), quote('TSLA', 99)),
  quotesAt: now - 90_000,
  chart: { symbol: 'NVDA', frame: '5m', count: 24, from: 1, to: 2, high: 3, low: 0.5 },
  news: [
    { headline: ' ', time: now / 1000 },
    { headline: `"NVDA"\n rises ${'a'.repeat(200)}`, time: now / 1000 - 3_600 },
    { headline: '둘', time: null },
    { headline: '셋', time: null },
    { headline: '넷', time: null },
  ],
};
const headline = `'NVDA' rises ${'a'.repeat(97)}…`;

test('an answer gets the numbers on the screen', () => {
  expect(describeMarket(snapshot, now, true)).toBe(
    '사용자가 Vesk 시세 화면에서 보고 있는 것(숫자는 여기 적힌 것만 안다): NVDA 1234.50달러, 전날 종가보다 +2.88%. ' +
      '5분봉 최근 24개는 1.00 → 2.00, 고가 3.00 · 저가 0.50(봉은 15분 늦다). 관심종목 TSLA 99.00(-1.00%). ' +
      `NVDA 의 최근 소식 제목(제목만 안다 — 내용 · 그 뒤 일은 모른다): ${headline} / 둘 / 셋`,
  );
  const others = Array.from('ABCDEFGHIJ');
  const many = describeMarket(
    {
      ...snapshot,
      frame: '1h',
      symbols: others,
      quotes: quotesOf(quote('NVDA', 5, null), ...others.map((symbol) => quote(symbol, 1, null))),
      news: [],
    },
    now,
    true,
  );
  expect(many).toMatch(/: NVDA 5\.00달러\. 관심종목 A 1\.00 · .* · H 1\.00\.$/);
});

test('a thought gets what one would bring up', () => {
  const seen = '사용자가 Vesk 시세 화면에서 NVDA 차트를 보고 있다';
  expect(describeMarket(snapshot, now)).toBe(
    `${seen} — 전날보다 꽤 올랐다. 방금 이 종목의 소식이 떴다(제목만 안다): ${headline}`,
  );
  const cases = [
    [100.49, '전날과 거의 그대로다'],
    [100.51, '전날보다 조금 올랐다'],
    [97.9, '전날보다 꽤 내렸다'],
    [105.1, '전날보다 크게 올랐다'],
  ] as const;
  for (const [price, words] of cases) {
    const quotes = quotesOf(quote('NVDA', price));
    expect(describeMarket({ ...snapshot, quotes, news: [] }, now)).toBe(`${seen} — ${words}.`);
  }
  const old = snapshot.news.map((news) => ({ ...news, time: now / 1000 - 3_660 }));
  const quotes = quotesOf(quote('NVDA', 100, null));
  expect(describeMarket({ ...snapshot, quotes, news: old }, now)).toBe(`${seen}.`);
});

test('nothing is told of a screen without fresh prices', () => {
  expect(describeMarket(snapshot, now + 1_000, true)).toBe('');
  expect(describeMarket({ ...snapshot, active: '' }, now, true)).toBe('');
  expect(describeMarket({ ...snapshot, quotes: quotesOf(quote('NVDA', null)) }, now)).toBe('');
});

test('symbols are known by their letters, when there are enough of them, and by their Korean names', () => {
  const pattern = marketMentionPattern(['F', 'BRK.B', 'TSLA', '']);
  const mentions = ['brk.b 어때', 'brkxb', '테슬라는', 'TSLA가', 'tslax', 'F'].map((text) =>
    pattern?.test(text),
  );
  expect(mentions).toEqual([true, false, true, true, false, false]);
  expect(marketMentionPattern(['F'])).toBeNull();
});
