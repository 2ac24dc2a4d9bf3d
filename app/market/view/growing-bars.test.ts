import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Bar, FrameId, MarketEvent } from '~/base/market-door';

import { startMarketFeed } from '../market-feed';
import { chartSummaryStore } from '../market-stores';
import type { ChartDrawing } from './chart-drawing';
import { growBars, type ShownBars } from './growing-bars';

const bar = (time: number, close: number, volume = 10): Bar => ({
  time,
  open: 10,
  high: Math.max(10, close),
  low: 10,
  close,
  volume,
});
const row = ({ time, open, high, low, close }: Bar, volume: number | undefined) =>
  [time, open, high, low, Math.round(close * 100) / 100, volume].join(' ');

/** What stands in the chart at each time. */
const candles = new Map<number, Bar>();
const volumes = new Map<number, number>();
const drawing: ChartDrawing = {
  showBars(bars) {
    candles.clear();
    volumes.clear();
    for (const each of bars) {
      candles.set(each.time, each);
      volumes.set(each.time, each.volume);
    }
  },
  drawCandle: (each) => void candles.set(each.time, each),
  drawVolume: (each) => void volumes.set(each.time, each.volume),
  showLast: () => undefined,
  markPrice: () => undefined,
  recolour: () => undefined,
  remove: () => undefined,
};
const drawn = () => [...candles.values()].map((each) => row(each, volumes.get(each.time)));

let shown: ShownBars = { bars: [], note: '' };
const told = () => shown.bars.map((each) => row(each, each.volume));

/** Answers the oldest question for bars. */
let answers: ((answer: readonly Bar[] | Error) => void)[] = [];
const answer = async (bars: readonly Bar[] | Error) => {
  answers.shift()?.(bars);
  await vi.advanceTimersByTimeAsync(0);
};
let tell: (event: MarketEvent) => void = () => undefined;
const trade = (time: number, price: number, symbol = 'NVDA') =>
  tell({ type: 'trades', symbol, trades: [{ time, price, size: 1 }] });
const sumUp = (minute: Bar) => tell({ type: 'bar', symbol: 'NVDA', bar: minute });
let stops: (() => void)[] = [];
const grow = (symbol: string, frame: FrameId) => {
  const stop = growBars(drawing, symbol, frame, (next) => (shown = next));
  stops.push(stop);
  return stop;
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { hidden: false });
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  vi.stubGlobal('requestAnimationFrame', (step: () => void) => setTimeout(step, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  vi.stubGlobal('veskDesktop', {
    market: (operation: string) =>
      new Promise((resolve, reject) => {
        if (operation !== 'bars') return;
        answers.push((next) => (next instanceof Error ? reject(next) : resolve(next)));
      }),
    onMarket(listener: typeof tell) {
      tell = listener;
      return () => undefined;
    },
  });
  stops.push(startMarketFeed());
});

afterEach(() => {
  for (const stop of stops) stop();
  stops = [];
  answers = [];
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a chart of minutes grows with trades, which the broker then sums up', async () => {
  grow('NVDA', '1m');
  trade(61, 15);
  expect(shown).toEqual({ bars: [], note: '불러오는 중…' });
  await answer([bar(0, 10), bar(60, 10)]);
  expect(chartSummaryStore.get()).toMatchObject({ symbol: 'NVDA', count: 2 });

  trade(62, 11);
  trade(62, 99, 'AAPL');
  await vi.advanceTimersByTimeAsync(16);
  expect(drawn().at(-1)).toBe('60 10 11 10 10.2 11');
  trade(121, 12);
  expect(drawn()).toEqual(['0 10 10 10 10 10', '60 10 11 10 11 11', '120 12 12 12 12 1']);
  trade(122, 14);
  sumUp(bar(60, 13, 20));
  expect(drawn()).toEqual(['0 10 10 10 10 10', '60 10 13 10 13 20', '120 12 14 12 14 2']);
  sumUp(bar(90, 50));
  sumUp(bar(180, 15));
  trade(181, 16);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(drawn()).toEqual([
    '0 10 10 10 10 10',
    '60 10 13 10 13 20',
    '120 12 14 12 14 2',
    '180 10 16 10 16 11',
  ]);
  expect(told()).toEqual(drawn());
});

test('a minute that is summed up leaves longer bars as the trades made them', async () => {
  grow('NVDA', '5m');
  await answer([bar(0, 10)]);
  trade(62, 11);
  sumUp(bar(60, 50));
  expect(drawn()).toEqual(['0 10 11 10 11 11']);
  expect(told()).toEqual(drawn());
});

test('what comes late for the chart before is dropped, and a failure is tried again', async () => {
  const stop = grow('NVDA', '1m');
  stop();
  grow('AAPL', '1m');
  await answer([bar(0, 10)]);
  trade(1, 11);
  expect(drawn()).toEqual([]);
  await answer(new Error("Error invoking remote method 'market': Error: 닿지 못했어요."));
  expect(shown.note).toBe('닿지 못했어요.');
  await vi.advanceTimersByTimeAsync(60_000);
  await answer([]);
  expect(shown.note).toBe('이 종목의 봉이 없어요.');
  await vi.advanceTimersByTimeAsync(60_000);
  await answer([bar(60, 12)]);
  await vi.advanceTimersByTimeAsync(60_000);
  await answer(new Error('다시 끊겼어요.'));
  expect([shown.note, ...drawn()]).toEqual(['', '60 10 12 10 12 10']);
});
