import { randomUUID } from 'node:crypto';

import type { Fields } from '~/base/fields';

import { askBroker, BrokerFailure, type Broker } from './broker-requests';

/** Sends an order, and returns what the broker says of it. A page that has gone by then hasn't heard it. */
export type OrderDesk = (broker: Broker, order: Fields, page: AbortSignal) => Promise<unknown>;

/** How long an order is taken for the one before that was like it, in ms. */
const memory = 10 * 60_000;

const isLost = (error: unknown): boolean =>
  error instanceof BrokerFailure && error.status === undefined;

/**
 * Sees to it that nobody buys twice because an answer got lost. The broker takes each id only once, so an order of
 * which nobody knows what became of it keeps its id when the user sends it again.
 */
export function makeOrderDesk(): OrderDesk {
  /** The ids of such orders, by what they say. */
  const unsure = new Map<string, { readonly id: string; readonly until: number }>();

  return async (broker, order, page) => {
    const key = JSON.stringify([broker.keys.keyId, order]);
    const earlier = unsure.get(key);
    const isAgain = earlier !== undefined && Date.now() < earlier.until;
    const id = isAgain ? earlier.id : randomUUID();
    const remember = () => unsure.set(key, { id, until: Date.now() + memory });
    unsure.delete(key);

    const body = { ...order, client_order_id: id };
    const sent = await askBroker(broker, 'trading', '/v2/orders', { method: 'POST', body }).catch(
      async (error: unknown) => {
        // An order that is refused the second time may be there from the first.
        if (!isLost(error) && !isAgain) throw error;
        const found = await findOrder(broker, id, page).catch(() => undefined);
        if (found) return found;
        if (found === null && !isLost(error)) throw error;
        remember();
        throw new Error(
          '주문이 들어갔는지 알 수 없어요. 같은 주문을 다시 넣어도 한 번만 들어가니, 잠시 뒤에 다시 넣어 주세요.',
          { cause: error },
        );
      },
    );
    if (page.aborted) remember();
    return sent;
  };
}

/** Null when the broker doesn't know the order. Fails when that can't be told. */
async function findOrder(broker: Broker, id: string, signal: AbortSignal): Promise<unknown> {
  try {
    const query = { client_order_id: id };
    return await askBroker(broker, 'trading', '/v2/orders:by_client_order_id', { query, signal });
  } catch (error) {
    if (error instanceof BrokerFailure && error.status === 404) return null;
    throw error;
  }
}
