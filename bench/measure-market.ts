import { createServer, request as ask } from 'node:http';

import type { Browser } from '@playwright/test';

import type { Bar, MarketEvent } from '~/base/market-door';

import { listen } from '../hosts/site/loopback';
import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { startBroker } from '../journeys/set-up/scripted-broker';
import { pickFolder } from './watched-page';

declare global {
  /** What the page under measurement takes for the broker's stream. */
  var tellMarket: (event: MarketEvent) => void;
}

/** How long the broker needs for every answer, in ms. */
const pause = 200;
const batches = 200;

/** What live trades cost the page, and how soon the chart of another symbol is there. */
export async function measureMarket(browser: Browser): Promise<Map<string, string>> {
  const broker = await startBroker();
  const road = createServer((asked, response) => {
    const { method, headers, url = '' } = asked;
    setTimeout(() => {
      const onward = ask(new URL(url, broker.address), { method, headers }, (answer) => {
        response.writeHead(answer.statusCode ?? 500, answer.headers);
        answer.pipe(response);
      });
      asked.pipe(onward);
    }, pause);
  });
  const port = await listen(road, 0, '127.0.0.1');
  const shell = await startDesktopShell({ VESK_BROKER: `http://127.0.0.1:${port}` });
  const folder = shell.makeFolder('bench');
  await folder.write('일기.md', '문장.\n');
  await folder.choose();

  const openMarket = async (bars: number) => {
    const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
    if (bars > 0) await context.addInitScript(takeTheMarketsPlace, bars);
    const page = await context.newPage();
    await page.goto(shell.address);
    const open = page.getByRole('button', { name: '폴더 열기' });
    const tree = page.getByRole('tree', { name: '폴더' });
    await open.or(tree).first().waitFor();
    if (await open.isVisible()) await pickFolder(page);
    await tree.waitFor();
    await page.getByRole('button', { name: '시세', exact: true }).click();
    const keyId = page.getByRole('textbox', { name: 'API Key ID' });
    const legend = page.locator('.vk-candle-legend');
    await keyId.or(legend).first().waitFor();
    if (await keyId.isVisible()) {
      await keyId.fill(broker.keys.keyId);
      await page.getByRole('textbox', { name: 'Secret Key' }).fill(broker.keys.secret);
      await page.getByRole('button', { name: '연결', exact: true }).click();
    }
    await legend.waitFor();
    await page.waitForTimeout(5 * pause);
    return page;
  };

  const figures = new Map<string, string>();
  const page = await openMarket(0);
  const times: number[] = [];
  for (const symbol of ['AAPL', 'TSLA', 'SPY', 'NVDA', 'AAPL']) {
    times.push(await page.evaluate(openChart, symbol));
    await page.waitForTimeout(5 * pause);
  }
  const [, , median = 0] = times.toSorted((one, other) => one - other);
  figures.set('from a symbol to its chart', `${(median / pause).toFixed(2)} broker requests`);
  await page.context().close();

  for (const count of [300, 3_000]) {
    const page = await openMarket(count);
    const client = await page.context().newCDPSession(page);
    await client.send('Performance.enable');
    const busy = async () => {
      const { metrics } = await client.send('Performance.getMetrics');
      return 1_000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
    };
    const before = await busy();
    await page.evaluate(sendTrades, batches);
    const each = ((await busy()) - before) / batches;
    figures.set(
      `5 trades in a chart of ${count.toLocaleString('en')} bars`,
      `${each.toFixed(2)} ms`,
    );
    await page.context().close();
  }
  await shell.close();
  road.close();
  await broker.close();
  return figures;
}

/** Runs in the page, before anything else: gives the chart so many bars, and the stream to `tellMarket`. */
function takeTheMarketsPlace(count: number): void {
  const end = Math.floor(Date.now() / 300_000) * 300;
  const bars = Array.from({ length: count }, (_, place): Bar => {
    const close = 180 + 5 * Math.sin(place / 20);
    const time = end - (count - 1 - place) * 300;
    return { time, open: close - 0.2, high: close + 0.3, low: close - 0.4, close, volume: 9_000 };
  });
  let shell: typeof globalThis.veskDesktop;
  Object.defineProperty(globalThis, 'veskDesktop', {
    get: () => shell,
    set(own: typeof shell) {
      shell = own && {
        ...own,
        market: async (operation, input) =>
          operation === 'bars' ? bars : own.market?.(operation, input),
        onMarket(listener) {
          globalThis.tellMarket = listener;
          return () => undefined;
        },
      };
    },
  });
}

/** Runs in the page: tells so many batches of 5 trades, one with each frame. */
async function sendTrades(count: number): Promise<void> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  for (let batch = 0; batch < count; batch++) {
    const trades = Array.from({ length: 5 }, (_, place) => ({
      time: Date.now() / 1_000,
      price: 180 + Math.sin(batch + place),
      size: 10 + place,
    }));
    globalThis.tellMarket({ type: 'trades', symbol: 'NVDA', trades });
    await nextFrame();
  }
}

/** Runs in the page: chooses a symbol in the list, and returns how many ms later its chart is painted. */
async function openChart(symbol: string): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const rows = [...document.querySelectorAll<HTMLElement>('.vk-ticker > button:first-child')];
  const start = performance.now();
  rows.find((row) => row.textContent.startsWith(symbol))?.click();
  const legend = () => document.querySelector('.vk-candle-legend');
  while (legend()) await nextFrame();
  while (!legend()) await nextFrame();
  await nextFrame();
  return performance.now() - start;
}
