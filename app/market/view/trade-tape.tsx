import { tapeStore } from '../market-stores';
import { changeClass, formatClock, formatPrice } from '../market-text';

import './trade-tape.css';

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
      {trades.map(({ time, price, size }, place) => (
        <li key={place} className={changeClass(price - (trades[place + 1]?.price ?? price))}>
          <time>{formatClock(time)}</time>
          <b>{formatPrice(price)}</b>
          <span>{size}</span>
        </li>
      ))}
    </ol>
  );
}
