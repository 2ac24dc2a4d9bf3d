import { WebSocket } from 'ws';

import { minute } from '~/base/durations';
import { jsonIn, recordsOf, textOf, type Fields } from '~/base/fields';
import type { MarketEvent, StreamState, Trade } from '~/base/market-door';

import { barOf, tradeOf } from './broker-answers';
import type { Broker } from './broker-requests';

export interface BrokerStream {
  /** Follows these symbols from now on, and no others. */
  follow(symbols: ReadonlySet<string>): void;
  close(): void;
}

/** How often the broker has to give a sign of life, in ms. */
const heartbeat = 15_000;

/** The pauses before it is tried again after a break, and after a refusal, in ms. */
const shortestPause = 1_000;
const longestPause = 30_000;
const refusedPause = minute;

/** A window that is loaded anew finds the stream still open, in ms: the broker allows only one at a time. */
const closingPause = 5_000;

/** Trades are told together that come within so many ms: busy stocks have hundreds in a second. */
const gathering = 100;

const refusals: ReadonlyMap<unknown, string> = new Map([
  [402, 'Alpaca가 실시간 체결에 이 키를 받지 않아요.'],
  [406, '이 계정의 실시간 체결을 다른 곳에서 보고 있어요. 1분 뒤에 다시 이어 볼게요.'],
  [409, '이 계정으로는 실시간 체결을 볼 수 없어요.'],
]);

/** The one live stream that an account may have. It is open while a symbol is followed, and comes back by itself. */
export function openStream(
  { addresses, keys }: Broker,
  tell: (event: MarketEvent) => void,
): BrokerStream {
  let socket: WebSocket | undefined;
  let wanted: ReadonlySet<string> = new Set();
  /** What the broker was told to send; null while it doesn't listen. */
  let subscribed: ReadonlySet<string> | null = null;
  let state: StreamState = 'off';
  let pause = shortestPause;
  /** Brings it back after a break. */
  let returning: NodeJS.Timeout | undefined;
  /** Ends it when nobody has followed anything for a while. */
  let closing: NodeJS.Timeout | undefined;
  const gathered = new Map<string, Trade[]>();

  const turn = (next: StreamState, error?: string) => {
    if (next === state && !error) return;
    state = next;
    tell({ type: 'state', stream: next, ...(error && { error }) });
  };
  const send = (message: Fields) => socket?.send(JSON.stringify(message));
  const subscribe = () => {
    if (!subscribed) return;
    const [before, now] = [subscribed, wanted];
    const gone = [...before].filter((symbol) => !now.has(symbol));
    const added = [...now].filter((symbol) => !before.has(symbol));
    if (gone.length > 0) send({ action: 'unsubscribe', trades: gone, bars: gone });
    if (added.length > 0) send({ action: 'subscribe', trades: added, bars: added });
    subscribed = now;
  };

  const tellTrades = () => {
    for (const [symbol, trades] of gathered) tell({ type: 'trades', symbol, trades });
    gathered.clear();
  };
  const gather = (symbol: string, trade: Trade) => {
    if (gathered.size === 0) setTimeout(tellTrades, gathering);
    const trades = gathered.get(symbol);
    if (trades) trades.push(trade);
    else gathered.set(symbol, [trade]);
  };

  const connect = () => {
    const own = new WebSocket(addresses.stream, { handshakeTimeout: heartbeat });
    socket = own;
    let refusal = '';
    let isAlive = true;
    returning = undefined;
    turn('connecting');

    const hear = (message: Fields) => {
      const symbol = textOf(message.S);
      if (message.T === 't') {
        const trade = tradeOf(message);
        if (trade) gather(symbol, trade);
      } else if (message.T === 'b') {
        const bar = barOf(message);
        if (!bar) return;
        // The minute's last trades come before its bar, which has counted them.
        tellTrades();
        tell({ type: 'bar', symbol, bar });
      } else if (message.msg === 'connected') {
        send({ action: 'auth', key: keys.keyId, secret: keys.secret });
      } else if (message.msg === 'authenticated') {
        pause = shortestPause;
        subscribed = new Set();
        subscribe();
        turn('live');
      } else if (message.T === 'error') {
        refusal = refusals.get(message.code) ?? '';
        // Other errors end the stream, or concern one request.
        if (refusal) own.terminate();
      }
    };
    own.addEventListener('message', ({ data }) => {
      // One that is being closed may have more to say.
      if (socket !== own) return;
      isAlive = true;
      for (const message of recordsOf(jsonIn(textOf(data)))) hear(message);
    });
    own.on('pong', () => (isAlive = true));
    const watch = setInterval(() => {
      if (!isAlive || !subscribed) own.terminate();
      isAlive = false;
      if (own.readyState === own.OPEN) own.ping();
    }, heartbeat);

    // It closes after each error.
    own.on('error', () => undefined);
    own.on('close', () => {
      clearInterval(watch);
      if (socket !== own) return;
      socket = undefined;
      subscribed = null;
      returning = setTimeout(connect, refusal ? refusedPause : pause);
      pause = Math.min(pause * 2, longestPause);
      if (refusal) turn('off', refusal);
      else turn('connecting');
    });
  };

  const close = () => {
    clearTimeout(returning);
    clearTimeout(closing);
    returning = closing = undefined;
    const last = socket;
    socket = undefined;
    subscribed = null;
    last?.close();
    turn('off');
  };

  return {
    follow(symbols) {
      wanted = symbols;
      subscribe();
      clearTimeout(closing);
      closing = symbols.size === 0 ? setTimeout(close, closingPause) : undefined;
      if (symbols.size > 0 && !socket && !returning) connect();
    },
    close,
  };
}
