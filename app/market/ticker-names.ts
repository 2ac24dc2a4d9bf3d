const koreanTickerAliases: ReadonlyMap<string, readonly string[]> = new Map([
  ['NVDA', ['엔비디아']],
  ['AAPL', ['애플']],
  ['TSLA', ['테슬라']],
  ['MSFT', ['마이크로소프트', '마소']],
  ['AMZN', ['아마존']],
  ['GOOG', ['구글', '알파벳']],
  ['GOOGL', ['구글', '알파벳']],
  ['META', ['메타']],
  ['AMD', ['에이엠디']],
  ['NFLX', ['넷플릭스']],
  ['PLTR', ['팔란티어']],
  ['AVGO', ['브로드컴']],
  ['INTC', ['인텔']],
  ['COIN', ['코인베이스']],
  ['QQQ', ['나스닥']],
  ['SPY', ['에스앤피']],
]);

/** The symbols that have a Korean name. */
export const namedTickers: readonly string[] = [...koreanTickerAliases.keys()];

/** Finds what people call the symbols; null when they have no name that could be told from other words. */
export function marketMentionPattern(symbols: readonly string[]): RegExp | null {
  const tickers = symbols
    .filter((symbol) => symbol.length > 1)
    .map((symbol) => `(?<![a-z])${symbol.replaceAll('.', '\\.')}(?![a-z])`);
  const aliases = symbols.flatMap((symbol) => koreanTickerAliases.get(symbol) ?? []);
  const names = [...tickers, ...new Set(aliases)];
  return names.length > 0 ? new RegExp(names.join('|'), 'i') : null;
}

/** The first of the symbols that the text names. */
export const findNamedSymbol = (text: string, symbols: readonly string[]): string | null =>
  symbols.find((symbol) => marketMentionPattern([symbol])?.test(text)) ?? null;
