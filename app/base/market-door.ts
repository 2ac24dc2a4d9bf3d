import { desktopShell } from './desktop-door';
import { bridgeErrorText, errorText } from './error-text';
import { fieldsOf, textOf } from './fields';

// Times are seconds since 1970. Null stands for a number that the broker doesn't know.

export interface Quote {
  readonly symbol: string;
  /** The last price; all else is 15 minutes late. */
  readonly price: number | null;
  /** The close of the trading day before. */
  readonly base: number | null;
  readonly bid: number | null;
  readonly bidSize: number | null;
  readonly ask: number | null;
  readonly askSize: number | null;
  readonly dayOpen: number | null;
  readonly dayHigh: number | null;
  readonly dayLow: number | null;
  readonly dayVolume: number | null;
  /** Whether the price is of this moment. Otherwise it is late, too. */
  readonly live: boolean;
}

export interface Bar {
  /** When it begins. */
  readonly time: number;
  readonly open: number;
  readonly high: number;
  readonly low: number;
  readonly close: number;
  readonly volume: number;
}

export interface Trade {
  readonly time: number;
  readonly price: number;
  readonly size: number;
}

export interface MarketPosition {
  readonly symbol: string;
  readonly qty: number;
  /** What a share cost on average. */
  readonly entry: number | null;
  readonly price: number | null;
  readonly value: number | null;
  /** Profit or loss in dollars, and in percent. */
  readonly gain: number | null;
  readonly gainRate: number | null;
}

export interface BrokerOrder {
  readonly id: string;
  readonly at: number | null;
  readonly symbol: string;
  readonly side: 'buy' | 'sell';
  readonly qty: number | null;
  readonly type: 'market' | 'limit';
  readonly limitPrice: number | null;
  /** The broker's own word. */
  readonly status: string;
  readonly filled: number;
  readonly filledPrice: number | null;
}

export interface Portfolio {
  readonly equity: number;
  /** What the day's change is measured from. */
  readonly lastEquity: number;
  readonly cash: number;
  readonly positions: readonly MarketPosition[];
  /** Orders that are open. */
  readonly orders: readonly BrokerOrder[];
  /** Orders that came to an end. */
  readonly recent: readonly BrokerOrder[];
}

/** Its texts are from outside, and so is the address. */
export interface NewsItem {
  readonly id: string;
  readonly headline: string;
  readonly time: number | null;
  readonly url: string;
  readonly summary: string;
}

export interface MarketClock {
  /** Whether the regular session is on. */
  readonly open: boolean;
  /** When the next one begins. */
  readonly nextOpen: number | null;
}

interface Mover {
  readonly symbol: string;
  readonly price: number | null;
  /** In percent. */
  readonly change: number | null;
}

export interface MarketMovers {
  readonly gainers: readonly Mover[];
  readonly losers: readonly Mover[];
  readonly actives: readonly { readonly symbol: string; readonly volume: number | null }[];
}

export interface AssetInfo {
  readonly name: string;
  readonly exchange: string;
}

export interface OrderDraft {
  readonly symbol: string;
  readonly side: 'buy' | 'sell';
  readonly qty: number;
  readonly type: 'market' | 'limit';
  /** Null for a market order. */
  readonly limitPrice: number | null;
}

/** What became of an order that was sent. */
export interface OrderAnswer extends Pick<BrokerOrder, 'id' | 'status' | 'filled'> {
  /** It was there before, and nothing was sent now: nobody had heard what became of it. */
  readonly isEarlier: boolean;
}

/** Whether an order came to an end without a single share. */
export const endedEmpty = ({ status, filled }: Pick<BrokerOrder, 'status' | 'filled'>): boolean =>
  filled === 0 && ['canceled', 'expired', 'rejected'].includes(status);

/** For an order that was sent and whose answer got lost. */
export const unheardOrder =
  '주문이 들어갔는지 알 수 없어요. 같은 주문을 다시 넣어도 한 번만 들어가니, 잠시 뒤에 다시 넣어 주세요.';

export type StreamState = 'off' | 'connecting' | 'live';

/**
 * What the live stream brings: trades come oldest first, and bars are of one minute. Also whether there are keys, and
 * which order a window has heard of, as it was sent.
 */
export type MarketEvent =
  | { readonly type: 'account'; readonly connected: boolean }
  | { readonly type: 'heard'; readonly order: unknown }
  | { readonly type: 'state'; readonly stream: StreamState; readonly error?: string }
  | { readonly type: 'trades'; readonly symbol: string; readonly trades: readonly Trade[] }
  | { readonly type: 'bar'; readonly symbol: string; readonly bar: Bar };

export type FrameId = '1m' | '5m' | '1h' | '1d';

/** How long the bars of a chart can be. */
export const barFrames: readonly {
  readonly id: FrameId;
  readonly name: string;
  readonly seconds: number;
}[] = [
  { id: '1m', name: '1분', seconds: 60 },
  { id: '5m', name: '5분', seconds: 300 },
  { id: '1h', name: '1시간', seconds: 3_600 },
  { id: '1d', name: '일', seconds: 86_400 },
];

export const isFrame = (value: unknown): value is FrameId =>
  barFrames.some(({ id }) => id === value);

export const normalizeSymbol = (text: string): string => text.trim().toUpperCase();

/** Whether a text can be a stock's symbol, such as "NVDA" or "brk.b". */
export const isSymbol = (text: string): boolean => /^[A-Z][A-Z.]{0,9}$/.test(normalizeSymbol(text));

/** What can be asked of the market: what is sent along, and what is answered. */
export interface MarketOperations {
  /** Whether there are keys for the broker. Nobody is asked whether they are still good. */
  status: [input: undefined, answer: { readonly connected: boolean }];
  connect: [
    input: { readonly keyId: string; readonly secret: string } | { readonly fromFile: true },
    answer: { readonly connected: boolean },
  ];
  disconnect: [input: undefined, answer: void];
  bars: [
    input: { readonly symbol: string; readonly frame: FrameId },
    /** Oldest first. */
    answer: readonly Bar[],
  ];
  quotes: [input: { readonly symbols: readonly string[] }, answer: readonly Quote[]];
  portfolio: [input: undefined, answer: Portfolio];
  /** Newest first. */
  news: [input: { readonly symbol: string }, answer: readonly NewsItem[]];
  clock: [input: undefined, answer: MarketClock];
  movers: [input: undefined, answer: MarketMovers];
  asset: [input: { readonly symbol: string }, answer: AssetInfo];
  /** Lets the live stream follow a symbol for this window, or none. */
  watch: [input: { readonly symbol: string | null }, answer: void];
  order: [input: OrderDraft & { readonly extended: boolean }, answer: OrderAnswer];
  cancel: [input: { readonly id: string }, answer: void];
}

type Input<Operation extends keyof MarketOperations> = MarketOperations[Operation][0];

/** Whether this window reaches the market: only the desktop shell does. */
export const hasMarketBridge = (): boolean => desktopShell()?.market !== undefined;

/** Asks the shell's side of the market, which answers in these types. `marketErrorText` tells its failures. */
export function marketCall<Operation extends keyof MarketOperations>(
  operation: Operation,
  ...input: Input<Operation> extends undefined ? [] : [Input<Operation>]
): Promise<MarketOperations[Operation][1]>;
export async function marketCall(
  operation: string,
  input?: Readonly<Record<string, unknown>>,
): Promise<unknown> {
  return desktopShell()?.market?.(operation, input);
}

const eventTypes: readonly string[] = [
  'account',
  'heard',
  'state',
  'trades',
  'bar',
] satisfies MarketEvent['type'][];

const isMarketEvent = (event: unknown): event is MarketEvent =>
  eventTypes.includes(textOf(fieldsOf(event).type));

/** Hears what the live stream brings. Returns the way to end that. */
export const onMarketBridge = (listener: (event: MarketEvent) => void): (() => void) =>
  desktopShell()?.onMarket?.((event) => isMarketEvent(event) && listener(event)) ??
  (() => undefined);

/** What a failure of the market says to the user. */
export const marketErrorText = (error: unknown): string => errorText(bridgeErrorText(error));
