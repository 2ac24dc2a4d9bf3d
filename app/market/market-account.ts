import { marketCall, type OrderAnswer, type OrderDraft } from '~/base/market-door';

import { forgetFollowed, refreshMarket, refreshPortfolio } from './market-feed';
import {
  defaultTicket,
  marketLiveStore,
  newsStore,
  noNews,
  orderTicketStore,
  portfolioStore,
  tapeStore,
  unknownMarket,
} from './market-stores';

/** Within so many ms most orders at the market's price are done. */
const usualFill = 2_000;

/** Sends an order that the user has confirmed. A failure leaves the ticket as it is. */
export async function placeOrder(order: OrderDraft, extended: boolean): Promise<OrderAnswer> {
  const sent = orderTicketStore.get();
  const answer = await marketCall('order', {
    ...order,
    extended: extended && order.type === 'limit',
  });
  // What a servant wrote on it meanwhile stays.
  orderTicketStore.set((ticket) => (ticket === sent ? defaultTicket : ticket));
  void refreshPortfolio();
  setTimeout(() => void refreshPortfolio(), usualFill);
  return answer;
}

export async function cancelOrder(id: string): Promise<void> {
  await marketCall('cancel', { id });
  await refreshPortfolio();
}

/** Hands the shell the broker's keys, which it keeps; without any, it takes those of its own file. */
export async function connectMarket(keys?: {
  readonly keyId: string;
  readonly secret: string;
}): Promise<void> {
  const { connected } = await marketCall('connect', keys ?? { fromFile: true });
  marketLiveStore.set((live) => ({ ...live, connected, error: '' }));
  if (connected) refreshMarket();
}

/** Lets the shell forget the keys, and the page what belongs to the account. */
export async function disconnectMarket(): Promise<void> {
  await marketCall('disconnect');
  marketLiveStore.set({ ...unknownMarket, connected: false });
  portfolioStore.set(null);
  tapeStore.set([]);
  newsStore.set(noNews);
  forgetFollowed();
}
