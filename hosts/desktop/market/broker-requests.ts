import { fieldsOf, numberOr, textOf, type Fields } from '~/base/fields';

/** What opens an account at the broker. */
export interface BrokerKeys {
  readonly keyId: string;
  readonly secret: string;
}

/** Where the broker is reached. */
export interface BrokerAddresses {
  readonly trading: string;
  readonly data: string;
  readonly stream: string;
}

export interface Broker {
  readonly addresses: BrokerAddresses;
  readonly keys: BrokerKeys;
}

/** Trades with play money only: no order can ever cost anything. */
const alpaca: BrokerAddresses = {
  trading: 'https://paper-api.alpaca.markets',
  data: 'https://data.alpaca.markets',
  stream: 'wss://stream.data.alpaca.markets/v2/delayed_sip',
};

/**
 * The broker's addresses. A program that plays the broker may take its place, on this computer alone: whoever gets
 * the requests gets the keys, too. Fails with a sentence for whoever starts Vesk.
 */
export function brokerAddresses(instead: string | undefined): BrokerAddresses {
  if (!instead) return alpaca;
  const url = URL.canParse(instead) ? new URL(instead) : undefined;
  const isHere = /^http:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?$/.test(url?.origin ?? '');
  if (!url || !isHere || url.href !== `${url.origin}/`) {
    throw new Error(
      'VESK_BROKER must be an address of this computer, such as http://127.0.0.1:9200.',
    );
  }
  const { origin } = url;
  return {
    trading: origin,
    data: origin,
    stream: `${origin.replace('http', 'ws')}/v2/delayed_sip`,
  };
}

/** Why the broker didn't do what was asked, as a sentence for the user. */
export class BrokerFailure extends Error {
  /** What it answered with; undefined when nobody knows whether it has done it. */
  readonly status: number | undefined;
  /** Its own words, without the keys. */
  readonly reason: string;
  constructor(message: string, status?: number, reason = '') {
    super(message);
    this.status = status;
    this.reason = reason;
  }
}

interface RequestOptions {
  readonly method?: 'GET' | 'POST' | 'DELETE';
  readonly query?: Readonly<Record<string, string>>;
  readonly body?: Fields;
  /** Calls it off. */
  readonly signal?: AbortSignal;
}

/** How far the broker's clock is ahead of this computer's, in ms; null until it has answered. */
let clockAhead: number | null = null;

/** The time at the broker, in ms: the clock of a computer may be minutes off. */
export async function brokerNow(broker: Broker): Promise<number> {
  if (clockAhead === null) await askBroker(broker, 'trading', '/v2/clock');
  return Date.now() + (clockAhead ?? 0);
}

/** How long a request may take, in ms. */
const longestRequest = 10_000;

/** The most of the broker's own words that a sentence takes. */
const longestReason = 200;

/** Asks the side of the broker that has the account, or that which has prices and news. */
export async function askBroker(
  { addresses, keys }: Broker,
  side: 'trading' | 'data',
  path: string,
  { method = 'GET', query = {}, body, signal }: RequestOptions = {},
): Promise<unknown> {
  const search = new URLSearchParams(query).toString();
  const timeout = AbortSignal.timeout(longestRequest);
  let response: Response;
  let text: string;
  try {
    response = await fetch(addresses[side] + path + (search && `?${search}`), {
      method,
      // No other place is to have the keys.
      redirect: 'manual',
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      headers: {
        'APCA-API-KEY-ID': keys.keyId,
        'APCA-API-SECRET-KEY': keys.secret,
        ...(body && { 'content-type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
    });
    text = await response.text();
  } catch {
    throw new BrokerFailure(
      timeout.aborted
        ? 'Alpaca가 대답하지 않아요. 잠시 뒤에 다시 해 주세요.'
        : 'Alpaca에 닿지 못했어요. 인터넷 연결을 확인해 주세요.',
    );
  }
  const { ok, status, headers } = response;
  clockAhead = numberOr(Date.parse(headers.get('date') ?? '') - Date.now(), clockAhead);
  const answer = parse(text);
  if (ok && answer !== undefined) return answer;
  if (ok || status >= 500) {
    throw new BrokerFailure(`Alpaca에 문제가 있어요(${status}). 잠시 뒤에 다시 해 주세요.`);
  }
  const reason = withoutKeys(textOf(fieldsOf(answer).message), keys).slice(0, longestReason);
  throw new BrokerFailure(sentenceFor(status, reason), status, reason);
}

/** Null for an answer without content, and undefined for one that isn't whole. */
function parse(text: string): unknown {
  try {
    return text === '' ? null : JSON.parse(text);
  } catch {
    return undefined;
  }
}

function sentenceFor(status: number, reason: string): string {
  if (status < 400) return 'Alpaca가 다른 주소로 보내려고 해서 멈췄어요.';
  if (status === 401) return 'Alpaca가 이 키를 받지 않아요. 모의투자(Paper) 키인지 확인해 주세요.';
  if (status === 429) return 'Alpaca에 너무 자주 물었어요. 잠시 뒤에 다시 해 주세요.';
  return `Alpaca가 거절했어요: ${reason || status}`;
}

/** Some words of a server repeat what it was sent. */
const withoutKeys = (text: string, { keyId, secret }: BrokerKeys): string =>
  text.replaceAll(secret, '•••').replaceAll(keyId, '•••');
