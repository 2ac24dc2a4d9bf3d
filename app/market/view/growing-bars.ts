import { minute } from '~/base/durations';
import { marketErrorText, type Bar, type FrameId, type Trade } from '~/base/market-door';
import { keepTime } from '~/base/page-life';

import { fetchBars, onMarketEvent } from '../market-feed';
import { chartSummaryStore } from '../market-stores';
import { applyTrade, mergeBars, summarizeBars } from '../price-bars';
import type { ChartDrawing } from './chart-drawing';

const reloadEvery = minute;
const firstShown = 160;

export interface ShownBars {
  readonly bars: readonly Bar[];
  /** Stands over the chart while there is nothing to see in it. */
  readonly note: string;
}

/**
 * Loads the bars of a symbol into the chart and lets them grow with each trade, until it is stopped. Tells what the
 * chart shows now after every change; the list of bars is the same one each time.
 */
export function growBars(
  drawing: ChartDrawing,
  symbol: string,
  frame: FrameId,
  tell: (shown: ShownBars) => void,
): () => void {
  let isLive = true;
  let hasLoaded = false;
  let bars: Bar[] = [];
  let note = '불러오는 중…';
  const changed = () => tell({ bars, note });
  const glide = glideCloses(drawing, () => bars.at(-1));

  const showAll = () => {
    glide.stop();
    drawing.showBars(bars, frame === '1d');
    changed();
  };
  const load = async () => {
    try {
      const fetched = await fetchBars(symbol, frame);
      if (!isLive) return;
      bars = mergeBars(fetched, bars);
    } catch (failure) {
      // What is there already stays.
      if (!isLive || hasLoaded) return;
      note = marketErrorText(failure);
      changed();
      return;
    }
    note = bars.length === 0 ? '이 종목의 봉이 없어요.' : '';
    showAll();
    chartSummaryStore.set(summarizeBars(symbol, frame, bars));
    if (!hasLoaded) drawing.showLast(firstShown);
    hasLoaded = true;
  };

  const takeTrades = (trades: readonly Trade[]) => {
    for (const trade of trades) {
      const before = bars.at(-1);
      const bar = applyTrade(bars, trade, frame);
      if (!before || !bar) continue;
      if (bar.time === before.time) glide.from(before.close, bar);
      else {
        glide.stop();
        drawing.drawCandle(before);
        drawing.drawCandle({ ...bar, close: bar.open });
        glide.from(bar.open, bar);
      }
      drawing.drawVolume(bar);
    }
    changed();
  };
  /** A minute that the broker has summed up replaces what trades made of it. */
  const takeMinute = (bar: Bar) => {
    glide.stop();
    const last = bars.at(-1);
    if (last) drawing.drawCandle(last);
    if (frame !== '1m') return;
    const place = bars.findLastIndex(({ time }) => time <= bar.time);
    const isNew = bars[place]?.time !== bar.time;
    if (isNew && place < bars.length - 1) return;
    bars[isNew ? bars.length : place] = bar;
    drawing.drawCandle(bar);
    drawing.drawVolume(bar);
    changed();
  };

  showAll();
  void load();
  const stopReloading = keepTime(() => void load(), reloadEvery);
  const stopListening = onMarketEvent((event) => {
    if (!('symbol' in event) || event.symbol !== symbol || bars.length === 0) return;
    if (event.type === 'trades') takeTrades(event.trades);
    else takeMinute(event.bar);
  });
  return () => {
    isLive = false;
    stopReloading();
    stopListening();
    glide.stop();
    chartSummaryStore.set(null);
  };
}

/** Lets the close of the last bar glide to its new price, a fifth of the way with each frame. */
function glideCloses(drawing: ChartDrawing, lastBar: () => Bar | undefined) {
  const isStill = matchMedia('(prefers-reduced-motion: reduce)');
  let gliding: { readonly time: number; close: number } | undefined;
  let request = 0;
  const step = () => {
    request = 0;
    const bar = lastBar();
    if (!bar || bar.time !== gliding?.time) return;
    const gap = bar.close - gliding.close;
    const isNear = Math.abs(gap) < Math.max(0.004, 0.00002 * bar.close);
    gliding.close = isNear || isStill.matches ? bar.close : gliding.close + 0.2 * gap;
    drawing.drawCandle({ ...bar, close: gliding.close });
    if (gliding.close === bar.close) gliding = undefined;
    else request = requestAnimationFrame(step);
  };
  return {
    from(close: number, bar: Bar) {
      if (gliding?.time !== bar.time) gliding = { time: bar.time, close };
      request ||= requestAnimationFrame(step);
    },
    stop() {
      gliding = undefined;
      cancelAnimationFrame(request);
      request = 0;
    },
  };
}
