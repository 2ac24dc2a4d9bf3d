import { isFrame, isSymbol, normalizeSymbol, type FrameId } from '~/base/market-door';

export type MarketCommand =
  | { readonly kind: 'help' }
  | { readonly kind: 'frame'; readonly frame: FrameId }
  | { readonly kind: 'add' | 'remove' | 'symbol'; readonly symbol: string }
  | {
      readonly kind: 'order';
      readonly side: 'buy' | 'sell';
      /** Null stands for the shown symbol. */
      readonly symbol: string | null;
      readonly qty: number;
      /** Null stands for a market order. */
      readonly limitPrice: number | null;
    }
  | { readonly kind: 'unknown'; readonly text: string };

export const commandHelp =
  'NVDA 종목 · 5m 봉 · +MSFT 더하기 · -MSFT 빼기 · b 3 매수 · s 2 @400 지정가 매도';

const helpWords: readonly string[] = ['?', 'help', '도움', '도움말'];

const listChange = /^([+-])\s*([a-z][a-z.]{0,9})$/i;

// Between quantity and price stands a blank or "@": else "b 123456" would be 12345 shares at 6 dollars.
const order =
  /^(?:(b|buy|매수)|s|sell|매도)\s+(?:([a-z][a-z.]{0,9})\s+)?(\d{1,5})(?:(?:\s*@\s*|\s+)(\d+(?:\.\d+)?))?$/i;

/** What a line typed into the market's command line asks for; null for a blank one. */
export function parseMarketCommand(line: string): MarketCommand | null {
  const text = line.trim();
  const lower = text.toLowerCase();
  if (text === '') return null;
  if (helpWords.includes(lower)) return { kind: 'help' };
  if (isFrame(lower)) return { kind: 'frame', frame: lower };

  const [, sign, listed] = listChange.exec(text) ?? [];
  if (listed) return { kind: sign === '+' ? 'add' : 'remove', symbol: normalizeSymbol(listed) };

  const [isOrder, buy, symbol, qty, price] = order.exec(text) ?? [];
  if (isOrder && Number(qty) > 0) {
    return {
      kind: 'order',
      side: buy ? 'buy' : 'sell',
      symbol: symbol ? normalizeSymbol(symbol) : null,
      qty: Number(qty),
      limitPrice: price ? Number(price) : null,
    };
  }
  return isSymbol(text)
    ? { kind: 'symbol', symbol: normalizeSymbol(text) }
    : { kind: 'unknown', text };
}
