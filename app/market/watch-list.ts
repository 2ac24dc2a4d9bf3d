import { isSymbol, normalizeSymbol, type FrameId } from '~/base/market-door';

import { marketPrefsStore, watchListLimit } from './market-stores';

/** Shows a symbol, whether it is in the watch list or not. False for what is no symbol. */
export function selectSymbol(text: string): boolean {
  if (!isSymbol(text)) return false;
  const active = normalizeSymbol(text);
  marketPrefsStore.set((prefs) => (prefs.active === active ? prefs : { ...prefs, active }));
  return true;
}

/** Why a symbol can't be added. */
export const watchListFull = '관심종목이 가득 찼어요.';

/** Puts a symbol into the watch list and shows it. False for what is no symbol, and when the list is full. */
export function addSymbol(text: string): boolean {
  if (!isSymbol(text)) return false;
  const symbol = normalizeSymbol(text);
  const { symbols } = marketPrefsStore.get();
  if (!symbols.includes(symbol)) {
    if (symbols.length >= watchListLimit) return false;
    marketPrefsStore.set((prefs) => ({ ...prefs, symbols: [...symbols, symbol] }));
  }
  return selectSymbol(symbol);
}

/** Takes a symbol out of the watch list. If it was shown, the first of the others is. */
export function removeSymbol(text: string): void {
  const removed = normalizeSymbol(text);
  marketPrefsStore.set((prefs) => {
    const symbols = prefs.symbols.filter((symbol) => symbol !== removed);
    const active = prefs.active === removed ? (symbols[0] ?? '') : prefs.active;
    return { ...prefs, symbols, active };
  });
}

export const setFrame = (frame: FrameId): void =>
  marketPrefsStore.set((prefs) => (prefs.frame === frame ? prefs : { ...prefs, frame }));
