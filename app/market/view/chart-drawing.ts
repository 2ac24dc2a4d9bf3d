import {
  CandlestickSeries,
  createChart,
  HistogramSeries,
  LineStyle,
  type IPriceLine,
  type UTCTimestamp,
} from 'lightweight-charts';

import type { Bar } from '~/base/market-door';

import { newYorkDate } from '../new-york';

/** A chart of candles over their volume, drawn into an element until it is removed. */
export interface ChartDrawing {
  /** Draws these instead of all that was there, oldest first. Daily bars are told apart by New York's date. */
  showBars(bars: readonly Bar[], isDaily: boolean): void;
  /** Draws one bar anew or behind the last one. */
  drawCandle(bar: Bar): void;
  drawVolume(bar: Bar): void;
  /** Brings the last so many bars into sight, with room for a few more. */
  showLast(count: number): void;
  /** Marks the price of this moment, or with null none. */
  markPrice(price: number | null): void;
  /** Takes the colours of the theme anew. */
  recolour(): void;
  remove(): void;
}

const roomAtRight = 4;
/** In pixels: narrower ones can't be told from each other. */
const leastBarWidth = 4.5;

/** Tells `onHover` the time of the bar under the crosshair, or null. */
export function drawChart(
  place: HTMLElement,
  onHover: (barTime: number | null) => void,
): ChartDrawing {
  const chart = createChart(place, {
    autoSize: true,
    layout: { background: { color: 'transparent' }, fontSize: 11 },
    localization: { locale: 'ko', dateFormat: 'yyyy-MM-dd' },
    rightPriceScale: { borderVisible: false, scaleMargins: { top: 0.08, bottom: 0.2 } },
    timeScale: { borderVisible: false, rightOffset: roomAtRight, secondsVisible: false },
    crosshair: { mode: 0 },
  });
  const candles = chart.addSeries(CandlestickSeries, {
    lastValueVisible: false,
    priceLineVisible: false,
  });
  const volumes = chart.addSeries(HistogramSeries, {
    priceFormat: { type: 'volume' },
    priceScaleId: '',
    lastValueVisible: false,
    priceLineVisible: false,
  });
  volumes.priceScale().applyOptions({ scaleMargins: { top: 0.84, bottom: 0 } });

  let placeInTime = newYorkDay;
  /** The bars' own times by their places on the time axis. */
  let barTimes = new Map<unknown, number>();
  let lastTime = 0;
  const point = (bar: Bar) => {
    const time = placeInTime(bar.time);
    barTimes.set(time, bar.time);
    return { time };
  };
  const candle = (bar: Bar) => {
    const { open, high, low, close } = bar;
    return { ...point(bar), open, high, low, close };
  };
  const volume = (bar: Bar) => ({ ...point(bar), value: bar.volume });
  chart.subscribeCrosshairMove(({ time }) => onHover(barTimes.get(time) ?? null));

  let colours = chartColours(place);
  let price: number | null = null;
  let priceLine: IPriceLine | undefined;
  const drawPrice = () => {
    if (priceLine) candles.removePriceLine(priceLine);
    priceLine =
      price === null
        ? undefined
        : candles.createPriceLine({
            price,
            color: colours.price,
            axisLabelTextColor: colours.ground,
            lineWidth: 1,
            lineStyle: LineStyle.Dashed,
            axisLabelVisible: true,
            title: '지금',
          });
  };
  const recolour = () => {
    colours = chartColours(place);
    const { up, down, ground, ink, label, line, volume: bars, font } = colours;
    chart.applyOptions({
      layout: { textColor: ink, fontFamily: font },
      grid: { vertLines: { visible: false }, horzLines: { color: line } },
      crosshair: {
        vertLine: { color: ink, labelBackgroundColor: label },
        horzLine: { color: ink, labelBackgroundColor: label },
      },
    });
    // A rising candle is hollow, so that nobody needs the colours.
    candles.applyOptions({
      upColor: ground,
      downColor: down,
      borderUpColor: up,
      borderDownColor: down,
      wickUpColor: up,
      wickDownColor: down,
    });
    volumes.applyOptions({ color: bars });
    drawPrice();
  };
  recolour();

  return {
    showBars(bars, isDaily) {
      placeInTime = isDaily ? newYorkDay : onLocalClock();
      barTimes = new Map();
      lastTime = bars.at(-1)?.time ?? 0;
      chart.timeScale().applyOptions({ timeVisible: !isDaily });
      candles.setData(bars.map(candle));
      volumes.setData(bars.map(volume));
    },
    drawCandle(bar) {
      candles.update(candle(bar), bar.time < lastTime);
      lastTime = Math.max(lastTime, bar.time);
    },
    drawVolume: (bar) => volumes.update(volume(bar), bar.time < lastTime),
    showLast(count) {
      const { length } = candles.data();
      const axis = chart.timeScale();
      // A chart that isn't shown has no width yet.
      const most = axis.width() > 0 ? axis.width() / leastBarWidth : count;
      axis.setVisibleLogicalRange({
        from: length - Math.min(count, most),
        to: length + roomAtRight,
      });
    },
    markPrice(next) {
      price = next;
      drawPrice();
    },
    recolour,
    remove: () => chart.remove(),
  };
}

/**
 * The chart's axis knows only UTC: shifted, it reads like the clock on the wall. All bars of a chart are shifted by
 * the same, so that they stay in order when clocks go back.
 */
function onLocalClock() {
  const shift = new Date().getTimezoneOffset() * -60;
  return (time: number) => stamp(time + shift);
}

const newYorkDay = (time: number) => stamp(Date.parse(newYorkDate(time)) / 1_000);

// The library's own type for seconds.
const stamp = (seconds: number) => seconds as UTCTimestamp;

/**
 * The theme's colours as the library can read them. It knows few notations: what it gets is what a pixel holds that
 * was painted in the colour.
 */
function chartColours(place: Element) {
  const style = getComputedStyle(place);
  const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  const colour = (name: string): string => {
    const written = style.getPropertyValue(name);
    if (!pixel) return written;
    pixel.clearRect(0, 0, 1, 1);
    pixel.fillStyle = written;
    pixel.fillRect(0, 0, 1, 1);
    const [red, green, blue, alpha = 255] = pixel.getImageData(0, 0, 1, 1).data;
    return `rgba(${red}, ${green}, ${blue}, ${alpha / 255})`;
  };
  return {
    up: colour('--vk-market-up'),
    down: colour('--vk-market-down'),
    ground: colour('--vk-bg'),
    price: colour('--vk-ink'),
    ink: colour('--vk-ink-3'),
    label: colour('--vk-ink-2'), // the library writes on it in black or white
    line: colour('--vk-line'),
    volume: colour('--vk-line-2'),
    font: style.fontFamily,
  };
}
