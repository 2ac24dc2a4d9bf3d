import { memo } from 'react';

import type { Trade } from '~/base/market-door';

import { tapeStore } from '../market-stores';
import { changeClass, formatClock, formatPrice } from '../market-text';

import './trade-tape.css';

const keys = new WeakMap<Trade, number>();
let lastKey = 0;

/** Two trades can be alike. With a key of its own each row moves down as it is, which costs less than new text. */
function keyOf(trade: Trade): number {
  const key = keys.get(trade) ?? ++lastKey;
  keys.set(trade, key);
  return key;
}

/** The last trades of the shown symbol, newest first. */
export function TradeTape() {
  const trades = tapeStore.use();
  if (trades.length === 0) {
    return (
      <p className="vk-empty">
        체결이 오면 여기 흘러요. 15분 늦고, 야간(뉴욕 20~04시)에는 흐름이 없어요.
      </p>
    );
  }
  return (
    <ol className="vk-tape">
      {trades.map((trade, place) => (
        <TapeRow key={keyOf(trade)} trade={trade} before={trades[place + 1]?.price} />
      ))}
    </ol>
  );
}

interface TapeRowProps {
  readonly trade: Trade;
  /** The price of the trade before it. */
  readonly before: number | undefined;
}

const TapeRow = memo(({ trade: { time, price, size }, before = price }: TapeRowProps) => (
  <li className={changeClass(price - before)}>
    <time>{formatClock(time)}</time>
    <b>{formatPrice(price)}</b>
    <span>{size}</span>
  </li>
));
